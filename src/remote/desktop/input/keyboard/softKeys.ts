/**
 * Describes the drawn keyboard as plain data: rows of letters, symbols, function keys and arrows,
 * and the modifier keys by platform. A key pairs what is drawn on it with the code of a physical
 * key, so two signs of one key share a code and differ in the shifted flag. Small helpers build
 * the rows, and common keys such as Backspace are shared between them, copied where a row wants
 * another width.
 */
export interface SoftKey {
  label: string
  code: string
  /** What it is called aloud, in Chinese; otherwise its label. */
  name?: string
  /** How wide it is, next to a letter. */
  wide?: number
  /** Types its sign only together with Shift. */
  shifted?: boolean
}

const shift = (key: SoftKey): SoftKey => ({ ...key, shifted: true })
/**
 * The label becomes part of the code, 'Q' giving 'KeyQ', so rows have to be written in capitals.
 */
const letters = (row: string): SoftKey[] => [...row].map((label) => ({ label, code: `Key${label}` }))
/**
 * The code comes from the place in the row, not from the sign: the first is Digit1 and the tenth,
 * 10 % 10, is Digit0. That is why the row of shifted signs can use it too, '!' landing on Digit1,
 * and why its order must not change.
 */
const digits = (row: string): SoftKey[] =>
  [...row].map((label, index) => ({ label, code: `Digit${(index + 1) % 10}` }))
const named = (...codes: string[]): SoftKey[] => codes.map((code) => ({ label: code, code }))
/** Both signs of each key. */
const pair = (plain: string, shifted: string, code: string): SoftKey[] => [
  { label: plain, code },
  shift({ label: shifted, code }),
]

const backspace: SoftKey = { label: '⌫', code: 'Backspace', name: '退格' }
const enter: SoftKey = { label: '↵', code: 'Enter', name: '回车' }
const tab: SoftKey = { label: 'Tab', code: 'Tab' }
const capsLock: SoftKey = { label: 'Caps', code: 'CapsLock' }
const comma: SoftKey = { label: ',', code: 'Comma' }
const period: SoftKey = { label: '.', code: 'Period' }
export const escapeKey: SoftKey = { label: 'Esc', code: 'Escape' }
export const spaceKey: SoftKey = { label: '空格', code: 'Space', name: '空格', wide: 2.5 }

export const softKeyboardLetters: readonly (readonly SoftKey[])[] = [
  digits('1234567890'),
  letters('QWERTYUIOP'),
  [...letters('ASDFGHJKL'), { ...backspace, wide: 1.2 }],
  [...letters('ZXCVBNM'), comma, period, { ...enter, wide: 1.3 }],
]

/**
 * The pairs follow the US layout; a computer set to another one may write other signs for the same
 * codes.
 */
export const softKeyboardSymbols: readonly (readonly SoftKey[])[] = [
  digits('!@#$%^&*()').map(shift),
  [
    ...pair('-', '_', 'Minus'),
    ...pair('=', '+', 'Equal'),
    { label: '[', code: 'BracketLeft' },
    { label: ']', code: 'BracketRight' },
    shift({ label: '{', code: 'BracketLeft' }),
    shift({ label: '}', code: 'BracketRight' }),
    ...pair('\\', '|', 'Backslash'),
  ],
  [
    ...pair(';', ':', 'Semicolon'),
    ...pair("'", '"', 'Quote'),
    ...pair('`', '~', 'Backquote'),
    ...pair(',', '<', 'Comma'),
    ...pair('.', '>', 'Period'),
  ],
  [...pair('/', '?', 'Slash'), tab, capsLock, backspace, { ...enter, wide: 1.3 }],
]

export const softKeyboardFunctions: readonly (readonly SoftKey[])[] = [
  named('F1', 'F2', 'F3', 'F4', 'F5', 'F6'),
  named('F7', 'F8', 'F9', 'F10', 'F11', 'F12'),
  [escapeKey, tab, capsLock, backspace, ...named('Delete'), enter],
  [...named('Home', 'End'), { label: 'PgUp', code: 'PageUp' }, { label: 'PgDn', code: 'PageDown' }],
]

export const softKeyboardArrows: readonly SoftKey[] = [
  { label: '←', code: 'ArrowLeft', name: '左方向键' },
  { label: '↑', code: 'ArrowUp', name: '上方向键' },
  { label: '↓', code: 'ArrowDown', name: '下方向键' },
  { label: '→', code: 'ArrowRight', name: '右方向键' },
]

/**
 * The whole name has to match, in capitals or not; an undefined platform counts as no Mac.
 */
export const isMac = (platform: string | undefined) => /^(?:darwin|macos|mac)$/i.test(platform ?? '')

/** The modifier keys as the keyboards of that system call them. */
export function modifierKeysFor(platform: string | undefined): SoftKey[] {
  const mac = isMac(platform)
  // Only the labels depend on the platform, the codes never do. An undefined platform gets Ctrl,
  // Shift, Alt and Meta.
  return [
    { label: mac ? 'Control' : 'Ctrl', code: 'ControlLeft' },
    { label: 'Shift', code: 'ShiftLeft' },
    { label: mac ? 'Option' : 'Alt', code: 'AltLeft' },
    { label: mac ? '⌘ Cmd' : platform === 'win32' ? 'Win' : 'Meta', code: 'MetaLeft' },
  ]
}
