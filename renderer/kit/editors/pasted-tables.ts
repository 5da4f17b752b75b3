import { Fragment, type Node, Slice } from '@tiptap/pm/model'

/** Notes have no room for more. */
const mostCells = 20_000

/** Takes only the words of a table that would keep the editor busy for minutes. */
export function calmTables(pasted: Slice) {
  let hasChanged = false
  function calm({ content }: Fragment): Fragment {
    const nodes = content.map((node) => {
      if (node.type.name !== 'table' || countCells(node) <= mostCells) return node.copy(calm(node.content))
      hasChanged = true
      const words = node.textBetween(0, node.content.size, ' ').trim()
      const { schema } = node.type
      return schema.node('paragraph', null, words ? schema.text(words) : [])
    })
    return Fragment.from(nodes)
  }
  const content = calm(pasted.content)
  return hasChanged ? Slice.maxOpen(content) : pasted
}

/** Every row gets as many cells as the widest one has, so a few characters of another page can ask for millions. */
function countCells({ children: rows }: Node) {
  const widths = rows.map(() => 0)
  let widest = 0
  rows.forEach(({ children: cells }, top) => {
    for (const { attrs } of cells) {
      for (let row = top; row < Math.min(top + Number(attrs.rowspan), rows.length); row++) {
        widths[row] = (widths[row] ?? 0) + Number(attrs.colspan)
        widest = Math.max(widest, widths[row] ?? 0)
      }
    }
  })
  return widest * rows.length
}
