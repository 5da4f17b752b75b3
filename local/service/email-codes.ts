import { randomInt } from 'node:crypto'

const validFor = 3_600_000
const mostWrongTries = 5

/** The codes that people sign in with. The newest of an address counts. */
export function createEmailCodes({ now, print }: { now: () => number; print: (line: string) => void }) {
  const codes = new Map<string, { code: string; expires: number }>()
  /** When wrong codes were tried. A new code doesn't wipe them out: whoever guesses could ask for one each time. */
  const wrongTries = new Map<string, number[]>()

  function send(email: string) {
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    codes.set(email, { code, expires: now() + validFor })
    print(`Sign-in code for ${email}: ${code}`)
  }

  /** A right code counts once. After too many wrong ones, only time helps. */
  function check(email: string, given: string): 'right' | 'wrong' | 'exhausted' {
    const recent = (wrongTries.get(email) ?? []).filter((time) => time > now() - validFor)
    if (recent.length >= mostWrongTries) return 'exhausted'
    const sent = codes.get(email)
    if (!sent || sent.expires <= now() || given !== sent.code) {
      wrongTries.set(email, [...recent, now()])
      return 'wrong'
    }
    codes.delete(email)
    wrongTries.delete(email)
    return 'right'
  }

  /** What the person would read in the newest e-mail. */
  const latest = (email: string) => codes.get(email)?.code

  return { send, check, latest }
}

export type EmailCodes = ReturnType<typeof createEmailCodes>
