import type { Session } from 'electron'

type Permission = Parameters<NonNullable<Parameters<Session['setPermissionCheckHandler']>[0]>>[1]

/**
 * Lets the pages of a session have these permissions and no others. Electron would grant every one without asking:
 * also to start other programs, and to whatever a page embeds.
 */
export function allowOnly(session: Session, permissions: readonly Permission[]) {
  session.setPermissionCheckHandler((_contents, permission) => permissions.includes(permission))
  session.setPermissionRequestHandler((_contents, permission, answer) =>
    answer(permissions.includes(permission)),
  )
}
