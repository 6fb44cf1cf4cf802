import type { EditorState } from 'prosemirror-state'
import { isInside } from './commands.ts'
import { marks, nodes } from './schema.ts'

const markNames = ['bold', 'italic', 'strike', 'code'] as const
const blockNames = ['taskList', 'bulletList', 'orderedList', 'blockquote', 'codeBlock'] as const

export type Format = (typeof markNames)[number] | (typeof blockNames)[number] | 'h1' | 'h2' | 'h3'

/** What the caret stands in, or what the whole selection has. */
export function formatsAt(state: EditorState): Format[] {
  const { from, to, empty, $from } = state.selection
  const atCaret = state.storedMarks ?? $from.marks()
  const isMarked = (name: (typeof markNames)[number]) =>
    empty ? marks[name]!.isInSet(atCaret) !== undefined : state.doc.rangeHasMark(from, to, marks[name]!)
  const headings = ([1, 2, 3] as const).filter((level) => isInside(state, nodes.heading!, { level }))
  return [
    ...headings.map((level) => `h${level}` as const),
    ...markNames.filter(isMarked),
    ...blockNames.filter((name) => isInside(state, nodes[name]!)),
  ]
}
