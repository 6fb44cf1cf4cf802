import { EditorState, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { expect, test } from 'vitest'
import { nodes, schema } from './schema.ts'
import { typingRules } from './typingRules.ts'
import { WrittenNote } from './WrittenNote.ts'

/** What a text becomes that is typed letter by letter, its line breaks with Shift held down. */
function typed(text: string) {
  let state = EditorState.create({ schema, plugins: [typingRules] })
  const dispatch = (tr: Transaction) => {
    state = state.apply(tr)
  }
  for (const letter of text) {
    const { from, to } = state.selection
    const plain = () => state.tr.insertText(letter, from, to)
    const view = { state, dispatch, composing: false } as unknown as EditorView
    if (letter === '\n') dispatch(state.tr.replaceSelectionWith(nodes.hardBreak!.create()))
    else if (!typingRules.props.handleTextInput!.call(typingRules, view, from, to, letter, plain))
      dispatch(plain())
  }
  return new WrittenNote('').markdownOf(state.doc)
}

test.each([
  ['an address ends with its line', 'https://a.example/b\nc d'],
  ['an address ends at a link', 'https://a.example/[[b]] c'],
  ['no link goes over two lines', 'a [[b\nc]] d'],
  ['no link holds another one', '[[a [[b]] c]] d'],
  ['quantities stay', '显卡 *1，内存*2'],
  ['masked names stay', '张*（138****1234）、王*（139****5678）'],
])('%s', (_, text) => expect(typed(text)).toBe(text))
