/** Reads one value from outside, or throws a `ShapeError` that says what is wrong with it. */
export type Reader<Value> = (value: unknown, name: string) => Value

export class ShapeError extends Error {}

type Fields = Record<string, Reader<unknown>>
/**
 * A field may be left out when its reader can give undefined. `anything` counts too, since its
 * result is unknown.
 */
type OptionalKeys<F extends Fields> = {
  [K in keyof F]: undefined extends ReturnType<F[K]> ? K : never
}[keyof F]
type Read<F extends Fields> = { [K in Exclude<keyof F, OptionalKeys<F>>]: ReturnType<F[K]> } & {
  [K in OptionalKeys<F>]?: ReturnType<F[K]>
}

/**
 * Returns never, so that a reader can call it in one branch of a conditional and still keep its
 * own type.
 */
const fail = (name: string, expected: string): never => {
  throw new ShapeError(`${name} must be ${expected}`)
}

/**
 * Null and arrays are objects to `typeof` too, so both are ruled out by hand.
 */
const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const anyText: Reader<string> = (value, name) =>
  typeof value === 'string' ? value : fail(name, 'a text')

export const text: Reader<string> = (value, name) =>
  typeof value === 'string' && value ? value : fail(name, 'a text that is not empty')

/** What people typed, without blanks around it. */
export const trimmed: Reader<string> = (value, name) => {
  // Runs first, so an empty text is refused as such. ' a' is refused rather than trimmed.
  const given = text(value, name)
  return given === given.trim() ? given : fail(name, 'trimmed')
}

export const flag: Reader<boolean> = (value, name) =>
  typeof value === 'boolean' ? value : fail(name, 'true or false')

/**
 * NaN and the infinities are refused, and so is '5': nothing is converted.
 */
export const number: Reader<number> = (value, name) =>
  typeof value === 'number' && Number.isFinite(value) ? value : fail(name, 'a number')

export const count: Reader<number> = (value, name) =>
  Number.isSafeInteger(value) && Number(value) >= 0 ? Number(value) : fail(name, 'a whole number from 0')

/** A whole number in a query string. */
export const digits: Reader<number> = (value, name) =>
  typeof value === 'string' && /^\d{1,16}$/.test(value) && Number.isSafeInteger(Number(value))
    ? Number(value)
    : fail(name, 'a whole number')

export const anything: Reader<unknown> = (value) => value

export const record: Reader<Record<string, unknown>> = (value, name) =>
  isObject(value) ? value : fail(name, 'an object')

/**
 * Compares without conversion: `oneOf('1')` takes '1' but not 1.
 */
export const oneOf =
  <const Choice extends string | number | boolean | null>(...choices: Choice[]): Reader<Choice> =>
  (value, name) =>
    choices.includes(value as Choice) ? (value as Choice) : fail(name, `one of ${choices.join(', ')}`)

/**
 * Only undefined is let through; null goes on to the reader. `orNull` does the reverse.
 */
export const optional =
  <Value>(reader: Reader<Value>): Reader<Value | undefined> =>
  (value, name) =>
    value === undefined ? undefined : reader(value, name)

export const orNull =
  <Value>(reader: Reader<Value>): Reader<Value | null> =>
  (value, name) =>
    value === null ? null : reader(value, name)

/**
 * One bad item fails the whole list and is named by its place: ['a', ''] read with `text` under
 * the name ids throws "ids[1] must be a text that is not empty". An empty list passes.
 */
export const listOf =
  <Value>(reader: Reader<Value>): Reader<Value[]> =>
  (value, name) =>
    Array.isArray(value) ? value.map((item, i) => reader(item, `${name}[${i}]`)) : fail(name, 'a list')

/** An object with exactly these fields: one that is missing or unknown is refused. */
export const object =
  <F extends Fields>(fields: F): Reader<Read<F>> =>
  (value, name) => {
    const given = record(value, name)
    // Looks at own keys of `fields` only, so that a field called toString isn't taken for a known
    // one.
    for (const key of Object.keys(given))
      if (!Object.hasOwn(fields, key)) throw new ShapeError(`${name} has an unknown field ${key}`)
    const read: Record<string, unknown> = {}
    for (const [key, reader] of Object.entries(fields)) {
      // A missing field reaches its reader as undefined, and a reader that doesn't allow that
      // throws here. What reads as undefined gets no key in the result.
      const field = reader(given[key], `${name}.${key}`)
      if (field !== undefined) read[key] = field
    }
    return read as Read<F>
  }

/**
 * The parameters of a command, read strictly:
 * `const { sessionId } = params(call, { sessionId: text, world: optional(text) })`.
 */
export const params = <F extends Fields>(call: { params: unknown }, fields: F) =>
  object(fields)(call.params, 'params')
