import { fillPlaceholders, type PlaceholderValues, type Translate } from '#shared/text/translate.ts'

/** How a step went, from fine to bad. */
export type PhoneTone = 'ok' | 'info' | 'warn' | 'fail'

/** What came of a step, in one line. */
export interface ResultLine {
  tone: PhoneTone
  text: string
}

export interface DescribeOptions {
  t: Translate
  /** The names of apps, by their packages. */
  labels?: ReadonlyMap<string, string>
}

/** Values may bring blanks around them, which don't double those of the template. */
export const fillTemplate = (t: Translate, template: string, values: PlaceholderValues = {}) =>
  fillPlaceholders(t(template), values).replace(/ {2,}/g, ' ')

export const joinWithDot = (t: Translate, ...parts: (string | undefined)[]) =>
  parts.filter((part) => part).reduce((a, b) => fillTemplate(t, '{a} · {b}', { a, b })) ?? ''

/** Milliseconds as "2" or "1.5". */
export const inSeconds = (ms: number) => Math.round(ms / 100) / 10
