import { Fragment, Slice } from 'prosemirror-model'
import type { EditorProps } from 'prosemirror-view'
import { markdownToDoc } from '../markdown/readMarkdown.ts'
import { nodes, schema } from './schema.ts'

/** The first picture among what was pasted or dropped. */
export const pictureIn = (data: DataTransfer | null) =>
  [...(data?.files ?? [])].find(({ type }) => type.startsWith('image/'))

/** Text is read as it will be when the note is opened the next time; only its lines when it is pasted as plain text. */
export const pastedText: EditorProps['clipboardTextParser'] = (text, _, plain) => {
  if (plain || !text.trim()) return new Slice(Fragment.from(linesAsWritten(text)), 1, 1)
  const { content } = schema.nodeFromJSON(markdownToDoc(text))
  const isOpen = (end: 'firstChild' | 'lastChild') => content[end]?.type === nodes.paragraph
  return new Slice(content, isOpen('firstChild') ? 1 : 0, isOpen('lastChild') ? 1 : 0)
}

function linesAsWritten(text: string) {
  const [first = [], ...others] = text.split(/\r\n?|\n/).map((line) => (line ? [schema.text(line)] : []))
  return nodes.paragraph!.create(null, [
    ...first,
    ...others.flatMap((line) => [nodes.hardBreak!.create(), ...line]),
  ])
}
