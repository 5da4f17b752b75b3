import type { Nodes, Root } from 'mdast'

/**
 * A markdown plugin: a picture becomes a link with its text. Fetching one tells its address to whoever runs that
 * server, and a bot that read a hostile mail may have been made to write what it knows into it.
 */
export function picturesAsLinks() {
  return (tree: Root) => replacePictures(tree, false)
}

function replacePictures(node: Nodes, isInLink: boolean) {
  if (!('children' in node)) return
  const inLink = isInLink || node.type === 'link' || node.type === 'linkReference'
  for (const [index, child] of node.children.entries()) {
    if (child.type !== 'image' && child.type !== 'imageReference') {
      replacePictures(child, inLink)
      continue
    }
    const address = child.type === 'image' ? child.url : child.identifier
    const text = { type: 'text' as const, value: child.alt || address }
    const link =
      child.type === 'image'
        ? { type: 'link' as const, url: child.url, title: child.title, children: [text] }
        : { ...child, type: 'linkReference' as const, children: [text] }
    // A link can't hold another one.
    node.children.splice(index, 1, inLink ? text : link)
  }
}
