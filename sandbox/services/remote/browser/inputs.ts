/*
 * Checks the inputs that a phone sends for a browser and derives their TypeScript type from the
 * same readers. The type field picks the reader, and for edits the action picks between two
 * shapes. The keys of that table also serve as the list of capabilities, so a new entry widens the
 * check, the type and the list together.
 */
import { number, object, oneOf, type Reader, record, ShapeError, text } from '../../../core/shape.ts'

const part: Reader<number> = (value, name) => {
  const given = number(value, name)
  // Both ends count, so 0 and 1 pass and 2 throws.
  if (given >= 0 && given <= 1) return given
  throw new ShapeError(`${name} must lie between 0 and 1`)
}

const keys = [
  'Enter',
  'Tab',
  'Escape',
  'Backspace',
  'Delete',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
] as const

/**
 * The const type parameter keeps 'back' a literal, which lets a switch on type tell the inputs
 * apart.
 */
const alone = <const Type extends string>(type: Type) => object({ type: oneOf(type) })

const edits = {
  insert: object({ type: oneOf('edit'), targetId: text, action: oneOf('insert'), text }),
  key: object({ type: oneOf('edit'), targetId: text, action: oneOf('key'), key: oneOf(...keys) }),
}

/** Everything that can be done to a browser, by its type. */
const readers = {
  direct: object({
    type: oneOf('direct'),
    interactionId: text,
    pointer: oneOf('touch', 'mouse'),
    phase: oneOf('start', 'move', 'end', 'cancel'),
    x: part,
    y: part,
  }),
  edit: ((value, name) => {
    // Looks at the action alone to choose the shape; the chosen reader then checks the whole value
    // again, with its type and remaining fields.
    const action = oneOf('insert', 'key')(record(value, name).action, `${name}.action`)
    return edits[action](value, name)
  }) as Reader<ReturnType<(typeof edits)['insert' | 'key']>>,
  scroll: object({ type: oneOf('scroll'), dx: number, dy: number }),
  navigate: object({ type: oneOf('navigate'), url: text }),
  tab_select: object({ type: oneOf('tab_select'), tabId: text }),
  tab_close: object({ type: oneOf('tab_close'), tabId: text }),
  back: alone('back'),
  forward: alone('forward'),
  reload: alone('reload'),
  stop: alone('stop'),
  tab_new: alone('tab_new'),
}

/**
 * Object.keys is typed as string[], hence the cast.
 */
export const capabilities = Object.keys(readers) as (keyof typeof readers)[]

export type BrowserInput = ReturnType<(typeof readers)[keyof typeof readers]>

/**
 * An unknown type fails here under the name input.type, before any reader sees the other fields.
 */
export const browserInput: Reader<BrowserInput> = (value, name) =>
  readers[oneOf(...capabilities)(record(value, name).type, `${name}.type`)](value, name)
