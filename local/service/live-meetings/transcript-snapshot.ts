const header = /^\[(?:Final|Provisional) turn (.+?)(?:; provisional|; replaces provisional text)?\]$/
const stamp = /^\[(?:([\d.]+)s \| )?source_hint=(\w+)\] ?/

/** The turns of the transcript that a question carries, by their keys. */
export function readSnapshot(text: string) {
  const turns: Record<string, string> = {}
  let key: string | undefined
  for (const line of text.split('\n')) {
    const [, found] = header.exec(line) ?? []
    if (found !== undefined) {
      key = found
      turns[key] = ''
    } else if (key !== undefined) turns[key] = turns[key] ? `${turns[key]}\n${line}` : line
  }
  return turns
}

/** "0:12 Speaker 1: …" of a stamped line, and the bare words of any other. */
export function readableLine(line: string) {
  const [whole = '', seconds] = stamp.exec(line) ?? []
  const words = line.slice(whole.length)
  if (seconds === undefined) return words
  const time = Math.floor(Number(seconds))
  return `${Math.floor(time / 60)}:${String(time % 60).padStart(2, '0')} ${words}`
}
