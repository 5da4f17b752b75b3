/*
 * Names an account by its email, else its name, else a translated word; empty strings are passed
 * over too.
 */
import type { ConnectedAccount } from '#common/records/connected-apps.ts'
import { t } from '#renderer/data/texts.ts'

export const connectedAccountName = ({ user_info }: ConnectedAccount) =>
  user_info?.email || user_info?.name || t('Account')
