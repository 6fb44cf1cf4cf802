import { hasOnlyKeys } from '../records.ts'
import { countCodePoints, firstCodePoints } from '../text/codePoints.ts'
import { accepted, type Checked, refused } from './checked.ts'

export const miniAppShareLimits = Object.freeze({
  title: 60,
  description: 160,
  paramsBytes: 2048,
  depth: 8,
  keys: 32,
  uriChars: 4096,
})

/** Those of the upper half and the separators of lines count, too. */
const controls = /[\p{Cc}\u2028\u2029]/gu

export const hasShareControl = (text: string) => text.search(controls) >= 0

/** Without half a character: such a text wouldn't arrive as it was sent. */
export const isWellFormedText = (text: string) => !/\p{Cs}/u.test(text)

export const isCleanShareText = (value: unknown, max: number): value is string =>
  typeof value === 'string' &&
  value.length <= 2 * max &&
  countCodePoints(value) <= max &&
  value === value.trim() &&
  !hasShareControl(value) &&
  isWellFormedText(value)

const clipped = (max: number) => (value: unknown) => {
  if (typeof value !== 'string' || !isWellFormedText(value)) return undefined
  return firstCodePoints(value.replace(controls, ' ').trim(), max).trim() || undefined
}

/** Any text as a title that a share may have; nothing when none is left. */
export const clipShareTitle = clipped(miniAppShareLimits.title)
export const clipShareDescription = clipped(miniAppShareLimits.description)

/** A record of the plainest kind, as `{}` makes it. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

export interface ShareTexts {
  title?: string
  description?: string
}

export function validateShareDefaults(value: unknown): Checked<ShareTexts> {
  if (!isPlainObject(value) || !hasOnlyKeys(value, ['title', 'description']))
    return refused('Share defaults allow only title and description.')
  const { title = '', description = '' } = value
  if (!isCleanShareText(title, miniAppShareLimits.title))
    return refused('Share title must be trimmed text up to 60 characters.')
  if (!isCleanShareText(description, miniAppShareLimits.description))
    return refused('Share description must be trimmed text up to 160 characters.')
  return accepted({ ...(title && { title }), ...(description && { description }) })
}
