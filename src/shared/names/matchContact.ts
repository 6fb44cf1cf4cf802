import { contactDisplayName } from '../im/contacts.ts'
import { rankNameMatch } from './matchRank.ts'
import { compactSearchText, findMatchRanges, type Range, searchNeedle } from './query.ts'

/** The names by which the user knows somebody. */
export interface ContactFields {
  account: string
  remark?: string
  realName?: string
  nickname?: string
  bot?: boolean
}

export interface ContactMatch {
  /** The name that is shown. */
  name: string
  /** Hits in the shown name. */
  ranges: readonly Range[]
  /** Another name that was found instead. */
  via?: { field: ContactField; text: string; ranges: readonly Range[] }
}

const contactFields = ['remark', 'realName', 'nickname', 'account'] as const
export type ContactField = (typeof contactFields)[number]

export const contactLabel = (fields: ContactFields) => contactDisplayName(fields.account, fields)

/** Whether a name with Chinese characters answers when it is read in pinyin. */
export const matchesHanByPinyin = (name: string, needle: string) =>
  /\p{Script=Han}/u.test(name) &&
  rankNameMatch({ names: [name] }, needle, { allowFinalPinyinPartial: true }) !== undefined

/** By which of their names somebody answers: the shown one first, and as it is written before how it is read. */
export function matchContact(fields: ContactFields, needle: string): ContactMatch | undefined {
  if (!needle) return undefined
  const name = contactLabel(fields)
  const shown = findMatchRanges(name, needle)
  if (shown.length > 0) return { name, ranges: shown }
  const others = contactFields.flatMap((field) => {
    const text = fields[field]
    return text ? [{ field, text }] : []
  })
  for (const { field, text } of others) {
    const ranges = findMatchRanges(text, needle)
    if (ranges.length > 0) return { name, ranges: [], via: { field, text, ranges } }
  }
  if (matchesHanByPinyin(name, needle)) return { name, ranges: [] }
  const read = others.find(({ text }) => text !== name && matchesHanByPinyin(text, needle))
  return read && { name, ranges: [], via: { ...read, ranges: [] } }
}

export const contactMatchesQuery = (fields: ContactFields, query: string) =>
  matchContact(fields, searchNeedle(query)) !== undefined

/** 0: the whole name, 1: its beginning, 2: anything else. */
export function contactRank({ name, via }: ContactMatch, needle: string): 0 | 1 | 2 {
  const texts = [name, via?.text ?? ''].map((text) => compactSearchText(text).text)
  if (texts.includes(needle)) return 0
  return texts.some((text) => text.startsWith(needle)) ? 1 : 2
}
