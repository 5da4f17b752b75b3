/** Puts texts below each other; empty ones leave no line. */
export function joinLines(...texts: (string | undefined)[]) {
  return texts.filter(Boolean).join('\n')
}
