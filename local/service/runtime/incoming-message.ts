/*
 * Turns the raw fields of a sent message into a checked submission for one bot. A repeated request
 * id is answered with the earlier submission before its files are looked up, so sending again
 * never reaches `submit`.
 */
import { refuse, requireBot, requireId } from '../application-api/requests.ts'
import type { ServiceContext } from '../context.ts'
import { attachmentOf, findFile } from '../stored-files.ts'
import type { Account } from '../world.ts'
import { agentsOf } from './agents.ts'

/** Checks a message as a client sends it and hands it to its bot. The same request id is the same message. */
export function takeMessage(
  context: ServiceContext,
  account: Account,
  botId: unknown,
  { request_id, content, reply_to, attachments = [] }: Record<string, unknown>,
) {
  const agents = agentsOf(context)
  const bot = requireBot(account, String(botId))
  if (typeof content !== 'string' || !Array.isArray(attachments))
    refuse(422, 'A message needs text or files.')
  // Blanks alone count as no text, but they pass when at least one file comes along.
  if (!content.trim() && attachments.length === 0) refuse(422, 'A message needs text or files.')
  const id = requireId(request_id, 'request_id')
  const known = agents.submission(account, bot.id, id)
  if (known) return known
  const files = attachments.map((attachment: unknown) => {
    const { workspace, path } = Object(attachment)
    const file = findFile(account, String(workspace ?? path))
    // `file?.bot` is undefined for an unknown file, so a missing file and one of another bot get
    // the same refusal.
    if (file?.bot !== bot.id) refuse(422, 'An attached file is not stored for this bot.')
    return attachmentOf(account, file)
  })
  return agents.submit(account, bot.id, {
    request_id: id,
    content,
    reply_to: typeof reply_to === 'string' ? reply_to : null,
    data: files.length > 0 ? { attachments: files } : {},
  })
}
