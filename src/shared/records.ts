/** A plain object with fields, as JSON gives it: neither null nor a list. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const hasOnlyKeys = (record: object, allowed: readonly string[]) =>
  Object.keys(record).every((key) => allowed.includes(key))

/** A finite number from min to max, both included. */
export const isNumberBetween = (value: unknown, min: number, max: number): value is number =>
  typeof value === 'number' && value >= min && value <= max && Number.isFinite(value)
