/**
 * A file's name as people read it. Characters that turn the direction of writing would let a program pass for a
 * document: "Bill", one of them and "fdp.exe" look like "Billexe.pdf".
 */
export function readableFileName(name: string) {
  return name.replace(/\p{Bidi_Control}/gu, '_')
}
