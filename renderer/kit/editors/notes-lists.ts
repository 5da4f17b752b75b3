import type {
  AnyExtension,
  JSONContent,
  MarkdownParseHelpers,
  MarkdownRendererHelpers,
  MarkdownToken,
  RenderContext,
} from '@tiptap/core'
import { TaskItem, TaskList } from '@tiptap/extension-list'
import { Tokenizer, type Tokens } from 'marked'

/** An extension's own reader, switched off. */
export function standardReader(name: string) {
  return { name, level: 'block', start: () => -1, tokenize: () => undefined } as const
}

/** Its own reader takes "A. Smith" for a list and shifts code inside items: the standard one does better. */
export const OrderedList = (orderedList: AnyExtension) =>
  orderedList.extend({
    markdownTokenizer: standardReader('orderedList'),
    parseMarkdown: ({ ordered, start = 1, items = [] }: MarkdownToken, helpers: MarkdownParseHelpers) =>
      ordered ? helpers.createNode('orderedList', { start }, helpers.parseChildren(items)) : [],
  })

/** To markdown, tasks and other items below each other are one list. Here, each kind has lists of its own. */
export class ListReader extends Tokenizer {
  override list(src: string) {
    const list = super.list(src)
    if (!list || list.ordered) return list
    const lists: MarkdownToken[] = []
    for (const item of list.items) {
      const isTask = readTask(item)
      const type = isTask ? 'taskList' : 'list'
      if (lists.at(-1)?.type !== type) lists.push({ ...list, type, items: [] })
      lists.at(-1)?.items?.push(isTask ? { ...item, type: 'taskItem' } : item)
    }
    return { ...list, type: 'lists', tokens: lists } as unknown as Tokens.List
  }
}

const noText: Tokens.Paragraph = { type: 'paragraph', raw: '', text: '', tokens: [] }

/** Whether an item is a task. The standard knows none without words, and takes its box for text. */
function readTask(item: Tokens.ListItem) {
  const box = /^\[([ xX])\]\s*$/.exec(item.tokens[0]?.raw ?? '')
  if (item.task || !box) return item.task
  item.checked = box[1] !== ' '
  item.tokens[0] = noText
  return true
}

const box = 'input[type=checkbox]'

/** Also those of other pages, and of online documents, which have no boxes. */
export const Checklist = TaskList.extend({
  markdownTokenizer: standardReader('taskList'),
  parseHTML() {
    const tag = `ul:has(> li > ${box}, > li > p > ${box}, > li[role=checkbox])`
    return [...(this.parent?.() ?? []), { tag, priority: 51 }]
  },
})

/** Read like any other item. */
export const Task = TaskItem.extend({
  parseHTML() {
    const tag = `li:has(> ${box}, > p > ${box}), li[role=checkbox]`
    return [...(this.parent?.() ?? []), { tag, priority: 51 }]
  },
  addAttributes() {
    const done = '[data-checked=true], [aria-checked=true], :has(> [checked], > p > [checked])'
    const { checked } = this.parent?.() ?? {}
    return { checked: { ...checked, parseHTML: (item) => item.matches(done) } }
  },
  /** A press on its box leaves the focus where it is: in the text, a phone would show its keyboard. */
  addNodeView() {
    const create = this.parent?.()
    if (!create) return null
    return (props) => {
      const item = create(props)
      const tick = (event: Event) => {
        const place = props.getPos()
        if (!(event.target instanceof HTMLInputElement) || place === undefined) return
        event.stopImmediatePropagation()
        const { state, dispatch } = props.view
        dispatch(state.tr.setNodeAttribute(place, 'checked', event.target.checked))
      }
      item.dom.querySelector('input')?.addEventListener('change', tick, { capture: true })
      return item
    }
  },
  parseMarkdown({ checked = false, tokens = [] }: MarkdownToken, helpers: MarkdownParseHelpers) {
    const item = { type: 'list_item', tokens: tokens.filter(({ type }) => type !== 'checkbox') }
    return helpers.parseChildren([item]).map((node) => ({ ...node, type: 'taskItem', attrs: { checked } }))
  },
})

/**
 * The lines of its text stand below each other: one that begins with "#" at the margin would end the list. Nor does a list
 * begin with a blank after an empty item's mark.
 */
export const ListItem = (listItem: AnyExtension) =>
  listItem.extend({
    parseMarkdown(token: MarkdownToken, helpers: MarkdownParseHelpers) {
      const [first, ...others] = token.tokens ?? []
      // It is written where an empty item would change the line above.
      const isEmpty = first?.text === '&nbsp;'
      return this.parent?.(isEmpty ? { ...token, tokens: [noText, ...others] } : token, helpers) ?? []
    },
    renderMarkdown(node: JSONContent, helpers: MarkdownRendererHelpers, context: RenderContext) {
      const { parentType, index = 0, meta } = context
      const mark = parentType === 'orderedList' ? `${(meta?.parentAttrs?.start ?? 1) + index}. ` : '- '
      const renderChildren: typeof helpers.renderChildren = (...given) =>
        helpers.renderChildren(...given).replaceAll('\n', `\n${' '.repeat(mark.length)}`)
      const [first, second] = node.content ?? []
      // An empty line would end the item.
      const isLate = !first?.content?.length && second?.type === 'paragraph'
      const item = isLate ? { ...node, content: node.content?.slice(1) } : node
      const written: string = this.parent?.(item, { ...helpers, renderChildren }, context) ?? ''
      return written.replace(/^(\S+) (?=\n|$)/, '$1')
    },
  })
