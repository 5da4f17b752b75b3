import type { Readable } from 'node:stream'

/**
 * Calls `take` with each line of a program's output. Only a line feed ends a line: texts inside may hold the other
 * characters that some readers take for one.
 */
export function readLines(output: Readable, take: (line: string) => void) {
  let rest = ''
  output.setEncoding('utf8')
  output.on('data', (text: string) => {
    const lines = text.split('\n')
    lines[0] = rest + lines[0]
    rest = lines.pop() ?? ''
    for (const line of lines) if (line.trim()) take(line)
  })
}
