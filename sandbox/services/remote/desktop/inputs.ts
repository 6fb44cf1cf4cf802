/*
 * Checks what a phone wants to do to the computer before it is carried out, and throws a
 * `ShapeError` for what does not fit. `input` picks a reader by the `type` of the value, and that
 * reader checks the fields. The `Input` type follows from the same table, so a new entry there
 * extends both.
 */
import {
  flag,
  number,
  object,
  oneOf,
  optional,
  type Reader,
  record,
  ShapeError,
  text,
} from '../../../core/shape.ts'

/**
 * Both bounds are allowed: between 0 and 1, a 1 passes and a 2 throws.
 */
const between =
  (min: number, max: number): Reader<number> =>
  (value, name) => {
    const given = number(value, name)
    if (given < min || given > max) throw new ShapeError(`${name} must lie between ${min} and ${max}`)
    return given
  }

/**
 * `flat` unfolds the pairs made for each digit, such as `Digit7` and `Numpad7`.
 */
const keys = new Set(
  [
    ...Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ', (letter) => `Key${letter}`),
    ...Array.from('0123456789', (digit) => [`Digit${digit}`, `Numpad${digit}`]),
    ...Array.from({ length: 12 }, (_, index) => `F${index + 1}`),
    ...['Up', 'Down', 'Left', 'Right'].map((way) => `Arrow${way}`),
    ...['Shift', 'Control', 'Alt', 'Meta'].flatMap((key) => [`${key}Left`, `${key}Right`]),
    ...[
      'Enter',
      'Escape',
      'Tab',
      'Space',
      'Backspace',
      'Delete',
      'Insert',
      'Home',
      'End',
      'PageUp',
      'PageDown',
    ],
    ...['CapsLock', 'Minus', 'Equal', 'BracketLeft', 'BracketRight', 'Backslash', 'Semicolon', 'Quote'],
    ...['Backquote', 'Comma', 'Period', 'Slash'],
    ...['Enter', 'Add', 'Subtract', 'Multiply', 'Divide', 'Decimal'].map((key) => `Numpad${key}`),
  ].flat(),
)

const key: Reader<string> = (value, name) => {
  if (keys.has(text(value, name))) return text(value, name)
  throw new ShapeError(`${name} is no key of this computer: ${value}`)
}

/**
 * Counted in UTF-16 units, so an emoji takes two or more.
 */
const longestText = 4096

const shortText: Reader<string> = (value, name) => {
  const given = text(value, name)
  if (given.length > longestText || given.includes('\0')) throw new ShapeError(`${name} is no text to type`)
  return given
}

/**
 * Places are shares of the display, whatever the size of the video: 0.5 is the middle.
 */
const part = between(0, 1)
const turn = between(-4000, 4000)

const readers = {
  pointer: object({
    type: oneOf('pointer'),
    phase: oneOf('move', 'down', 'up'),
    x: part,
    y: part,
    button: optional(oneOf(0, 1, 2)),
  }),
  wheel: object({ type: oneOf('wheel'), dx: turn, dy: turn }),
  key: object({ type: oneOf('key'), code: key, down: flag }),
  text: object({ type: oneOf('text'), text: shortText }),
  release: object({ type: oneOf('release') }),
}

/** One thing that a phone does to the computer. */
export type Input = ReturnType<(typeof readers)[keyof typeof readers]>

export const input: Reader<Input> = (value, name) => {
  const type = oneOf(...(Object.keys(readers) as (keyof typeof readers)[]))(
    record(value, name).type,
    `${name}.type`,
  )
  return readers[type](value, name)
}
