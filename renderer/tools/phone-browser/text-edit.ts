/** What has to be typed so that `previous` becomes `next`: how many characters go from its end, and what follows. */
export function textEdit(previous: string, next: string) {
  const [before, after] = [[...previous], [...next]]
  const differs = before.findIndex((character, at) => character !== after[at])
  const common = differs < 0 ? before.length : differs
  return { backspaces: before.length - common, text: after.slice(common).join('') }
}
