/*
 * Works out from the editor state which menu, if any, belongs at the caret. The text of the block
 * up to the caret is tried for a wiki link and then for a slash, and the query found there picks
 * the offers. A selected range, a code block, no trigger or no offers all mean no menu.
 */
import { type EditorState, TextSelection } from 'prosemirror-state'
import { notebookTr } from '../../notebookTr.ts'
import { nodes } from '../document/schema.ts'
import type { LinkTitle } from '../editorProps.ts'
import { blockOffers, linkOffers, type Offer } from './offers.ts'
import { slashTrigger, wikiLinkTrigger } from './triggers.ts'

/** What is offered for the text before the caret. */
export interface Menu {
  readonly title: string
  /** The range that the choice replaces. */
  readonly from: number
  readonly to: number
  readonly offers: readonly Offer[]
  readonly chosen: number
}

export function menuAt({ selection }: EditorState, titles: () => readonly LinkTitle[]): Menu | undefined {
  if (!(selection instanceof TextSelection) || !selection.$cursor) return undefined
  const { parent, parentOffset, pos } = selection.$cursor
  if (parent.type.spec.code) return undefined
  // A leaf becomes a single character, just as it takes up one position, so an index into this
  // text is also an offset in the block.
  const text = parent.textBetween(0, parentOffset, undefined, ({ type }) =>
    type === nodes.hardBreak ? '\n' : '\ufffc',
  )
  const link = wikiLinkTrigger(text)
  const trigger = link ?? slashTrigger(text)
  if (!trigger) return undefined
  const offers = link
    ? linkOffers(trigger.query, titles(), notebookTr)
    : blockOffers(trigger.query, notebookTr)
  if (!offers.length) return undefined
  const title = notebookTr(link ? '选择要关联的笔记' : '插入内容块')
  // With the caret at 20, ten into its block, and a trigger at 6, the choice replaces 16 to 20.
  return { title, from: pos - parentOffset + trigger.from, to: pos, offers, chosen: 0 }
}
