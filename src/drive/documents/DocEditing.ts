import { Store } from '#shared/Store.ts'
import type { SharedItem } from '../shared/SharedItem.ts'
import { blockText, withBlockText } from './blockText.ts'
import type { CloudDoc, CloudDocBlock, CloudDocOp } from './cloudDoc.ts'
import { listText, withListText } from './listText.ts'
import { mergedList } from './mergedList.ts'
import { newBlockId } from './newBlockId.ts'
import type { RichTextNode } from './richText.ts'
import { merged } from './textChange.ts'

export type DocItem = Pick<
  SharedItem<CloudDoc, CloudDocOp, string>,
  'here' | 'send' | 'snapshot' | 'subscribe' | 'write'
>

/** A list whose lines are being written. */
interface OpenList {
  /** As it was before. */
  block: CloudDocBlock
  text: string
  /** What the text makes of it. */
  written: RichTextNode
}

interface View {
  list: OpenList | undefined
}

/** When a change is to be sent. */
type When = Parameters<DocItem['write']>[1]

/** What somebody does in an open document; it knows nothing of how that is drawn. */
export class DocEditing extends Store<View> {
  constructor(private readonly item: DocItem) {
    super({ list: undefined })
  }

  /** The text that a field holds now. `before` is what it held when it was like the block. */
  type = (id: string, before: string, text: string, when: When) => {
    const block = this.#doc?.blocks.get(id)
    if (!block) return
    const now = blockText(block)
    const next = now === before ? text : (merged(before, text, now) ?? text)
    this.#set(next === now ? block : withBlockText(block, next), when)
  }

  /** Adds an empty paragraph, at the end unless it is to follow a block. Answers with its id. */
  addParagraph = (after?: string) => {
    const id = newBlockId()
    const content = { type: 'paragraph' }
    this.item.write({ t: 'block.add', id, ...(after && { after }), kind: 'paragraph', content })
    return id
  }

  /** Which block comes before another; nothing for the only one of a document. */
  before = (id: string) => {
    const order = this.#doc?.order ?? []
    return order[order.indexOf(id) - 1]
  }

  /** Deletes a block, but never the only one. */
  deleteBlock = (id: string) => {
    const from = this.#doc?.blocks.get(id)?.content
    if ((this.#doc?.order.length ?? 0) > 1) this.item.write({ t: 'block.del', block: id, from })
  }

  toggleTask = (id: string, at: number) => {
    const block = this.#doc?.blocks.get(id)
    if (!block || this.#doc?.role === 'viewer') return
    const content = (block.content.content ?? []).map((task, place) =>
      place === at ? { ...task, attrs: { ...task.attrs, checked: task.attrs?.checked !== true } } : task,
    )
    this.#set({ ...block, content: { ...block.content, content } })
  }

  openList = (block: CloudDocBlock) => {
    // It has begun with how the list was before.
    if (this.snapshot().list?.block.id === block.id) return
    this.change({ list: { block, text: listText(block.content), written: block.content } })
  }

  /** Shows the lines at once, and keeps them, but sends nothing yet. */
  typeList = (text: string) => {
    const { list } = this.snapshot()
    if (!list) return
    const { content } = list.block
    const written = text === listText(content) ? content : withListText(content, text)
    if (this.#changeList(list, written, 'later')) this.change({ list: { ...list, text, written } })
    // Somebody has deleted it meanwhile.
    else this.closeList()
  }

  closeList = () => {
    void this.item.send()
    this.change({ list: undefined })
  }

  /** Puts the list back as it was. */
  dropList = () => {
    const { list } = this.snapshot()
    if (list) this.#changeList(list, list.block.content)
    this.closeList()
  }

  here = (id: string) => this.item.here(id)

  /** Nothing has the caret any more. */
  left = () => {
    this.item.here(undefined)
    void this.item.send()
  }

  get #doc() {
    return this.item.snapshot().item
  }

  /** Makes other lines of those written so far, whatever somebody else does in the list at the same time. */
  #changeList({ block: { id }, written }: OpenList, next: RichTextNode, when?: When) {
    const block = this.#doc?.blocks.get(id)
    if (block) this.#set({ ...block, content: mergedList(written, next, block.content) }, when)
    return block !== undefined
  }

  #set({ content, id, kind }: CloudDocBlock, when?: When) {
    const from = this.#doc?.blocks.get(id)?.content
    this.item.write({ t: 'block.set', block: id, kind, content, from }, when)
  }
}
