/** What one press of Backspace takes away: an emoji goes whole, however many characters it is made of. */
const pressed = /\p{RGI_Emoji}|./gsv
const split = (text: string) => text.match(pressed) ?? []

/** What has to be typed so that `previous` becomes `next`: how many characters go from its end, and what follows. */
export function textEdit(previous: string, next: string) {
  const [before, after] = [split(previous), split(next)]
  const differs = before.findIndex((character, at) => character !== after[at])
  const common = differs < 0 ? before.length : differs
  return { backspaces: before.length - common, text: after.slice(common).join('') }
}
