import { toggleMark } from 'prosemirror-commands'
import { history, redo, undo } from 'prosemirror-history'
import type { Node } from 'prosemirror-model'
import { type Command, EditorState, TextSelection, type Transaction } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { expect, test } from 'vitest'
import { seededRandom } from '#im/data/send/testTroubles.ts'
import { insertBlock, toggleCodeBlock, toggleHeading, toggleList, toggleQuote } from './commands.ts'
import { itemLines } from './itemLines.ts'
import { keys } from './keys.ts'
import { marks, nodes, schema } from './schema.ts'
import { WrittenNote } from './WrittenNote.ts'

const markdown = `# a
b c
d

- e
  1. f
  2. g
- [x] h
- [ ] i

> j
> - k
>
> l

\`\`\`
m
\`\`\`
![](nb-att://n)

o`

const press =
  (key: string, shiftKey = false): Command =>
  (state, dispatch) => {
    const { $from } = state.selection
    const view = {
      state,
      dispatch,
      endOfTextblock: (side: string) =>
        side === 'backward' || side === 'up' ? $from.parentOffset === 0 : $from.pos === $from.end(),
    } as unknown as EditorView
    const event = { key, shiftKey } as KeyboardEvent
    return keys.some((plugin) => plugin.props.handleKeyDown!.call(plugin, view, event))
  }

const type: Command = ({ tr }, dispatch) => {
  dispatch?.(tr.insertText('x'))
  return true
}

const acts: Record<string, Command> = {
  type,
  enter: press('Enter'),
  softEnter: press('Enter', true),
  backspace: press('Backspace'),
  remove: press('Delete'),
  tab: press('Tab'),
  untab: press('Tab', true),
  heading: toggleHeading(2),
  bold: toggleMark(marks.bold!),
  bullets: toggleList(nodes.bulletList!),
  numbers: toggleList(nodes.orderedList!),
  tasks: toggleList(nodes.taskList!),
  quote: toggleQuote,
  code: toggleCodeBlock,
  rule: insertBlock(schema.node('horizontalRule')),
  undo,
  redo,
}

const lettersOf = (doc: Node) => doc.textContent.replace(/\s/g, '')

test('whatever is done to a note, it stays one, no letter is lost, and all of it can be taken back', () => {
  const random = seededRandom(7)
  const below = (most: number) => Math.floor(random() * most)
  for (let round = 0; round < 300; round++) {
    const written = new WrittenNote(markdown)
    let state = EditorState.create({ doc: written.doc, plugins: [history(), itemLines] })
    const done: string[] = []
    const take = (tr: Transaction) => {
      state = state.apply(tr)
    }
    for (let step = 0; step < 25; step++) {
      const places = [below(state.doc.content.size), below(state.doc.content.size)].map((at) =>
        state.doc.resolve(at),
      )
      const selection = TextSelection.between(places[0]!, places[below(3) ? 0 : 1]!)
      take(state.tr.setSelection(selection))
      const [name, act] = Object.entries(acts)[below(Object.keys(acts).length)]!
      done.push(`${name} ${state.selection.from}-${state.selection.to}`)
      try {
        act(state, take)
        state.doc.check()
        const read = new WrittenNote(written.markdownOf(state.doc)).doc
        expect(lettersOf(read)).toBe(lettersOf(state.doc))
      } catch (error) {
        expect.fail(`${error}\nround ${round}: ${done.join(', ')}\n${state.doc}`)
      }
    }
    while (undo(state, take));
    expect(written.markdownOf(state.doc)).toBe(markdown)
  }
})
