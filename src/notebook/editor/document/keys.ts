import { baseKeymap, chainCommands, exitCode, setBlockType, toggleMark } from 'prosemirror-commands'
import { redo, undo } from 'prosemirror-history'
import { undoInputRule } from 'prosemirror-inputrules'
import { keymap } from 'prosemirror-keymap'
import { sinkListItem, splitListItem } from 'prosemirror-schema-list'
import type { Command, EditorState } from 'prosemirror-state'
import { liftItems } from './commands.ts'
import { marks, nodes } from './schema.ts'
import { linkLineEnd } from './typingRules.ts'

const items = [nodes.listItem!, nodes.taskItem!]

/** Where the caret is when it stands before the first letter of a block. */
const blockStart = ({ selection }: EditorState) =>
  selection.empty && selection.$from.parentOffset === 0 ? selection.$from : undefined

const isItemLine = (state: EditorState) => {
  const { $from } = state.selection
  return $from.depth > 1 && items.includes($from.node(-1).type)
}

/** Before the first letter, "delete" takes the form away before it joins lines. */
const dropForm: Command = (state, dispatch) => {
  const $start = blockStart(state)
  if (!$start) return false
  if (isItemLine(state)) return liftItems(state, dispatch)
  return $start.parent.type !== nodes.paragraph && setBlockType(nodes.paragraph!)(state, dispatch)
}

const leaveEmptyItem: Command = (state, dispatch) =>
  isItemLine(state) && state.selection.$from.parent.content.size === 0 && liftItems(state, dispatch)

/** Two empty lines end a block of code: keyboards of phones have no other way out. */
const leaveCode: Command = (state, dispatch) => {
  const { $from, empty } = state.selection
  const { parent } = $from
  if (!empty || parent.type !== nodes.codeBlock || $from.pos !== $from.end()) return false
  if (!parent.textContent.endsWith('\n\n')) return false
  return exitCode(state, (tr) => dispatch?.(tr.delete($from.pos - 2, $from.pos)))
}

const splitItem = splitListItem(items, { checked: false })

const breakLine: Command = (state, dispatch) => {
  if (!state.selection.$from.parent.type.contentMatch.matchType(nodes.hardBreak!)) return false
  dispatch?.(state.tr.replaceSelectionWith(nodes.hardBreak!.create()).scrollIntoView())
  return true
}

const indent: Command = (state, dispatch) => items.some((item) => sinkListItem(item)(state, dispatch))

export const keys = [
  keymap({ Enter: linkLineEnd, 'Shift-Enter': linkLineEnd }),
  keymap({
    'Mod-z': undo,
    'Mod-y': redo,
    'Shift-Mod-z': redo,
    'Mod-b': toggleMark(marks.bold!),
    'Mod-i': toggleMark(marks.italic!),
    'Mod-u': toggleMark(marks.underline!),
    Backspace: chainCommands(undoInputRule, dropForm),
    Enter: chainCommands(splitItem, leaveEmptyItem, leaveCode),
    'Shift-Enter': chainCommands(splitItem, leaveEmptyItem, exitCode, breakLine),
    Tab: indent,
    'Shift-Tab': (state, dispatch) => isItemLine(state) && liftItems(state, dispatch),
  }),
  keymap(baseKeymap),
]
