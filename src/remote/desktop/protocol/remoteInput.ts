import { clamp } from '#shared/clamp.ts'
import { hasOnlyKeys, isNumberBetween, isRecord } from '#shared/records.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { remoteDesktopLimits } from './remoteDesktopLimits.ts'

/** Left, middle and right. */
export type RemoteButton = 0 | 1 | 2

/** The mouse; where it is, is told in parts of the captured display, from its top left. */
export interface RemotePointerInput {
  type: 'pointer'
  phase: 'move' | 'down' | 'up'
  x: number
  y: number
  button?: RemoteButton
}

/** One thing done to the controlled computer. A release lets go of every key and button that it holds for the phone. */
export type RemoteInput =
  | RemotePointerInput
  | { type: 'wheel'; dx: number; dy: number }
  | { type: 'key'; code: string; down: boolean }
  | { type: 'text'; text: string }
  | { type: 'release' }

const farthestWheelTurn = 4000

export const clampWheel = (turn: number) => clamp(turn, -farthestWheelTurn, farthestWheelTurn)

const keyCodes = new RegExp(
  `^(?:${[
    'Key[A-Z]',
    'Digit[0-9]',
    'F(?:[1-9]|1[0-2])',
    'Arrow(?:Up|Down|Left|Right)',
    '(?:Shift|Control|Alt|Meta)(?:Left|Right)',
    'Enter|Escape|Tab|Space|Backspace|Delete|Insert|Home|End|PageUp|PageDown|CapsLock',
    'Minus|Equal|BracketLeft|BracketRight|Backslash|Semicolon|Quote|Backquote|Comma|Period|Slash',
    'Numpad(?:[0-9]|Enter|Add|Subtract|Multiply|Divide|Decimal)',
  ].join('|')})$`,
)

export const isAllowedKeyCode = (code: unknown): code is string =>
  typeof code === 'string' && keyCodes.test(code)

const isPart = (value: unknown) => isNumberBetween(value, 0, 1)
const isTurn = (value: unknown) => isNumberBetween(value, -farthestWheelTurn, farthestWheelTurn)

/** Whether a computer would take it: exactly the fields of its kind, each within its bounds. */
export function isValidRemoteInput(input: unknown): input is RemoteInput {
  if (!isRecord(input)) return false
  const has = (...fields: string[]) => hasOnlyKeys(input, ['type', ...fields])
  switch (input.type) {
    case 'pointer':
      return (
        has('phase', 'x', 'y', 'button') &&
        ['move', 'down', 'up'].includes(input.phase as string) &&
        isPart(input.x) &&
        isPart(input.y) &&
        [undefined, 0, 1, 2].includes(input.button as RemoteButton)
      )
    case 'wheel':
      return has('dx', 'dy') && isTurn(input.dx) && isTurn(input.dy)
    case 'key':
      return has('code', 'down') && isAllowedKeyCode(input.code) && typeof input.down === 'boolean'
    case 'text':
      return has('text') && typeof input.text === 'string' && isSendableText(input.text)
    case 'release':
      return has()
    default:
      return false
  }
}

const isSendableText = (text: string) =>
  text.length > 0 && text.length <= remoteDesktopLimits.textChars && !text.includes('\0')

/** A long text in pieces that each fit into one input; no character is torn apart. */
export function splitRemoteText(text: string): string[] {
  const pieces: string[] = []
  for (let rest = text; rest; rest = rest.slice(pieces.at(-1)!.length)) {
    pieces.push(cutToUnits(rest, remoteDesktopLimits.textChars))
  }
  return pieces
}
