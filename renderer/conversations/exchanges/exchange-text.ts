/** The markdown of a message between bots, which may come as a JSON list of text blocks. */
export function exchangeText(content: string) {
  const blocks = parseList(content)
  return blocks.length && blocks.every(isTextBlock) ? blocks.map(({ text }) => text).join('\n') : content
}

function parseList(content: string): unknown[] {
  try {
    const value: unknown = JSON.parse(content)
    return Array.isArray(value) ? value : []
  } catch {
    // Plain markdown, like most messages.
    return []
  }
}

function isTextBlock(block: unknown): block is { type: 'text'; text: string } {
  const { type, text } = Object(block) as Record<string, unknown>
  return type === 'text' && typeof text === 'string'
}
