/** The start or the finish of one tool call, in the form of the run API's messages. */
export type ToolActivity = { id: string; content: '' } & (
  | { type: 'ai'; tool_calls: { id: string; name: 'activity'; args: { description: string } }[] }
  | { type: 'tool'; tool_call_id: string }
)

/** What the newest tool call that still goes on is doing. */
export function toolDescription(messages: readonly ToolActivity[]) {
  const finished = new Set(messages.map((entry) => entry.type === 'tool' && entry.tool_call_id))
  const calls = messages.flatMap((entry) => (entry.type === 'ai' ? entry.tool_calls : []))
  return calls.findLast(({ id }) => !finished.has(id))?.args.description ?? null
}
