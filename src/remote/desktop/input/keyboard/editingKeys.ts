import type { RemoteInput } from '../../protocol/remoteInput.ts'
import { isMac } from './softKeys.ts'

/** A key, and those that are held while it is pressed. */
export interface Chord {
  code: string
  modifiers?: readonly string[]
}

/** The keys in the order in which they go down and up. */
export const chordInputs = ({ code, modifiers = [] }: Chord): RemoteInput[] => [
  ...modifiers.map((modifier) => ({ type: 'key' as const, code: modifier, down: true })),
  { type: 'key', code, down: true },
  { type: 'key', code, down: false },
  ...[...modifiers].reverse().map((modifier) => ({ type: 'key' as const, code: modifier, down: false })),
]

const editKeys: Partial<Record<string, string>> = {
  deleteContentBackward: 'Backspace',
  deleteContentForward: 'Delete',
  insertLineBreak: 'Enter',
  insertParagraph: 'Enter',
}

const selectLine = (mac: boolean, backward: boolean): Chord =>
  mac
    ? { code: backward ? 'ArrowLeft' : 'ArrowRight', modifiers: ['MetaLeft', 'ShiftLeft'] }
    : { code: backward ? 'Home' : 'End', modifiers: ['ShiftLeft'] }

/** What does on the computer what a keyboard of the phone did to its field; nothing for what is told as text. */
export function editingKeys(inputType: string, platform: string | undefined): Chord[] | undefined {
  const key = editKeys[inputType]
  if (key) return [{ code: key }]
  const [, unit, direction] = /^delete(Word|SoftLine|HardLine)(Backward|Forward)$/.exec(inputType) ?? []
  if (!unit) return
  const mac = isMac(platform)
  const backward = direction === 'Backward'
  if (unit !== 'Word') return [selectLine(mac, backward), { code: 'Backspace' }]
  return [{ code: backward ? 'Backspace' : 'Delete', modifiers: [mac ? 'AltLeft' : 'ControlLeft'] }]
}
