import { Slice } from 'prosemirror-model'
import { AllSelection, EditorState, Selection } from 'prosemirror-state'
import type { EditorView } from 'prosemirror-view'
import { expect, test } from 'vitest'
import { everydayTexts, markedTexts } from '#shared/text/gallery/everydayTexts.ts'
import { copiedText } from './clipboard.ts'
import { schema } from './schema.ts'
import { WrittenNote } from './WrittenNote.ts'

const reply = `
## 安装 ##
Run \\(x\\) with __care__:

1. First
   \`\`\`bash
   npm i
   \`\`\`
2. Then


| a \\| b | c |
|---|---|
* one
* two

See https://a.example/b_c.
`

/** Types a text behind the first place where another one stands. */
function typed(written: WrittenNote, after: string, text: string, doc = written.doc) {
  let at = 0
  doc.descendants((node, pos) => {
    const found = node.text?.indexOf(after) ?? -1
    if (!at && found >= 0) at = pos + found + after.length
  })
  return EditorState.create({ doc }).tr.insertText(text, at).doc
}

test('nothing is changed by reading', () => {
  const written = new WrittenNote(reply)
  expect(written.markdownOf(written.doc)).toBe(reply)
  expect(new WrittenNote('').markdownOf(new WrittenNote('').doc)).toBe('')
})

test.each([
  ['b_c', '!', 'See https://a.example/b_c.', 'See https://a.example/b_c!.'],
  ['安', '!', '## 安装 ##', '## 安!装'],
  ['Run', '!', 'Run \\(x\\) with __care__:', 'Run! \\(x\\) with **care**:'],
  ['Then', '!', '2. Then', '2. Then!'],
  ['| c', '!', '| a \\| b | c |', '| a \\| b | c! |'],
  ['tw', '!', '* one\n* two', '- one\n- tw!o'],
])('a letter after "%s" changes that block only', (after, text, before, now) => {
  const written = new WrittenNote(reply)
  expect(written.markdownOf(typed(written, after, text))).toBe(reply.replace(before, now))
})

test.each([...everydayTexts.map((text) => [text, text] as const), ...markedTexts])(
  '%j reads and is copied as %j, and stays so in a changed text',
  (text, read) => {
    const written = new WrittenNote(text)
    const { doc } = written
    const shown = EditorState.create({ doc, selection: new AllSelection(doc) })
    const copied = copiedText!(Slice.empty, { state: shown } as EditorView)
    expect(copied.replaceAll('$$', '')).toBe(read)
    const changed = shown.apply(shown.tr.insertText('!', Selection.atEnd(doc).to)).doc
    expect(written.markdownOf(changed)).toBe(`${text}!`)
  },
)

test('what was taken back is as it had been', () => {
  const written = new WrittenNote(reply)
  const changed = typed(written, 'tw', '!')
  const { tr } = EditorState.create({ doc: changed })
  changed.descendants((node, pos) => void (node.text === 'tw!o' && tr.delete(pos + 2, pos + 3)))
  expect(written.markdownOf(tr.doc)).toBe(reply)
})

test('code without an end gets one only where something follows it', () => {
  const written = new WrittenNote('a\n\n~~~~ js\nb\n')
  expect(written.markdownOf(typed(written, 'a', '!'))).toBe('a!\n\n~~~~ js\nb\n')
  const { tr } = EditorState.create({ doc: written.doc })
  tr.insert(tr.doc.content.size, schema.node('paragraph', null, schema.text('c')))
  expect(written.markdownOf(tr.doc)).toBe('a\n\n~~~~ js\nb\n\n~~~~\n\nc')
})

test('a block never runs into one that has changed its kind', () => {
  const written = new WrittenNote('a\n# b\nc\n\n```\nd')
  const { tr } = EditorState.create({ doc: written.doc })
  tr.setBlockType(4, 4, schema.nodes.paragraph!)
  tr.insert(tr.doc.content.size, schema.node('paragraph', null, schema.text('e')))
  expect(written.markdownOf(tr.doc)).toBe('a\n\nb\n\nc\n\n```\nd\n```\n\ne')
})
