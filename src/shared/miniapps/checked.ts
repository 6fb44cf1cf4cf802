/**
 * What a check of something from a mini app says: the clean copy to go on with, or what is wrong. Whoever wrote the
 * mini app reads that, in English.
 */
export type Checked<Value> = { ok: true; value: Value } | Refused

export interface Refused {
  ok: false
  error: string
  value?: undefined
}

export const accepted = <Value>(value: Value): Checked<Value> => ({ ok: true, value })

export const refused = (error: string): Refused => ({ ok: false, error })

/** Ids of apps, versions and launches, as the relay makes them. */
export const isRelayId = (value: unknown): value is string =>
  typeof value === 'string' && /^[\w-]{1,100}$/.test(value)

export const utf8Length = (text: string) => new TextEncoder().encode(text).length

/** Whether two lists have the same entries, in whatever order. */
export const sameEntries = (one: readonly string[], other: readonly string[]) =>
  JSON.stringify([...one].sort()) === JSON.stringify([...other].sort())
