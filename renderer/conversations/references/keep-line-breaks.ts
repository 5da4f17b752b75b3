import type { Nodes, PhrasingContent, Root } from 'mdast'

/** A markdown plugin: a line ends where its writer ended it, as in any chat, not only after two spaces. */
export function keepLineBreaks() {
  return (tree: Root) => breakLines(tree)
}

function breakLines(node: Nodes) {
  if (!('children' in node)) return
  for (const child of node.children) breakLines(child)
  if (!node.children.some((child) => child.type === 'text' && child.value.includes('\n'))) return
  node.children = node.children.flatMap<Nodes>((child) =>
    child.type === 'text' ? linesOf(child.value) : [child],
  ) as typeof node.children
}

function linesOf(text: string): PhrasingContent[] {
  return text
    .split('\n')
    .flatMap((value, index): PhrasingContent[] => [
      ...(index ? [{ type: 'break' as const }] : []),
      ...(value ? [{ type: 'text' as const, value }] : []),
    ])
}
