import { EditorState, TextSelection } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { insertBlock } from './commands.ts'
import { schema } from './schema.ts'
import { WrittenNote } from './WrittenNote.ts'

/** A note whose caret stands where "|" does. */
function noteWithCaret(markdown: string) {
  const written = new WrittenNote(markdown)
  let caret = 0
  written.doc.descendants((node, pos) => {
    if (node.text?.includes('|')) caret = pos + node.text.indexOf('|')
  })
  const { tr } = EditorState.create({ doc: written.doc })
  tr.delete(caret, caret + 1)
  const selection = TextSelection.create(tr.doc, caret)
  return { written, state: EditorState.create({ doc: tr.doc, selection }) }
}

test.each([
  ['between two words', 'a|b', 'a\n\n---\n\n|b'],
  ['at the end', 'a|', 'a\n\n---\n\n|'],
  ['in a list', '- a|b\n- c', '- a\n\n---\n\n- |b\n- c'],
  ['in the last item', '- a|', '- a\n\n---\n\n|'],
  ['in code', '```\na|b\n```\n\nc', '```\na\n```\n\n---\n\n```\n|b\n```\n\nc'],
  ['before an item', '- a\n- |b', '- a\n\n---\n\n- |b'],
  ['in a quote', '> a|\n\nb', '> a\n>\n> ---\n>\n> |\n\nb'],
  ['above other words', 'a|\n\nb', 'a\n\n---\n\n|\n\nb'],
])('a block is put %s', (_, markdown, result) => {
  const { written, state } = noteWithCaret(markdown)
  let next = state
  insertBlock(schema.node('horizontalRule'))(state, (tr) => {
    next = state.apply(tr)
  })
  next.doc.check()
  expect(written.markdownOf(next.apply(next.tr.insertText('|')).doc)).toBe(result)
})
