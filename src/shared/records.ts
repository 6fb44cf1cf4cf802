/** A plain object with fields, as JSON gives it: neither null nor a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** The fields of a record; none where there is no record. */
export const fieldsOf = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})

/** The rows of a list; none where there is no list. */
export const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : [])

/** The text, unless it is empty or none at all. */
export const filledText = (value: unknown) => (typeof value === 'string' && value ? value : undefined)

/** The text; an empty one if it is none. */
export const textOf = (value: unknown) => (typeof value === 'string' ? value : '')

/** The text, the empty one included, unless it is none at all. */
export const givenText = (value: unknown) => (typeof value === 'string' ? value : undefined)

/** A text, or a number as one; an empty text if it is neither. */
export const scalarText = (value: unknown) => (typeof value === 'number' ? String(value) : textOf(value))

/** An id as text: some servers number their records. */
export const idOf = (value: unknown) => (typeof value === 'number' ? String(value) : filledText(value))

export type GivenId = number | string

/** An id just as it came, for servers that are sent it back in JSON and may tell 7 from "7". */
export const givenId = (value: unknown): GivenId | undefined => finiteNumber(value) ?? filledText(value)

export const hasOnlyKeys = (record: object, allowed: readonly string[]) =>
  Object.keys(record).every((key) => allowed.includes(key))

/** A finite number from min to max, both included. */
export const isNumberBetween = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && value >= min && value <= max && Number.isFinite(value)

/** The number, unless it is endless or none at all. */
export const finiteNumber = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : undefined

/** The rows of a list that can be read; a broken one is left out. */
export const readRows = <Row>(rows: unknown, read: (row: unknown) => Row | undefined): Row[] =>
  Array.isArray(rows) ? rows.flatMap((row) => read(row) ?? []) : []

/** A text without blanks around it, unless nothing is left. */
export const trimmedText = (value: unknown) => (typeof value === 'string' && value.trim()) || undefined

export const isCount = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) >= 0

/** The count, unless it is none: a part of one isn't either. */
export const givenCount = (value: unknown) => (isCount(value) ? value : undefined)

/** How many there are, in whole numbers; 0 if nobody can tell. */
export const countOf = (value: unknown) =>
  isNumberBetween(value, 0, Number.MAX_SAFE_INTEGER) ? Math.floor(value) : 0
