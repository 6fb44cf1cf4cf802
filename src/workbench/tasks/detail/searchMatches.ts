import { fillPlaceholders } from '#shared/text/translate.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { findRosterMember } from '../../people/mentionIdentity.ts'
import type { ResultComment } from '../../records/comment.ts'
import type { ParticipantRef } from '../../records/fields.ts'
import type { WorkbenchTranslate } from '../../texts/workbenchTr.ts'
import { type AssignedTask, isAssignmentRecord } from '../replyActivityDigest.ts'

/** An entry of a discussion that somebody searches for. */
export interface SearchMatch {
  id: string
  authorName: string
  createdAt: number
  text: string
}

/** As the group knows somebody, told from another member of the same name; nothing for who isn't there. */
export function displayName(members: readonly GroupRosterEntry[], person: ParticipantRef) {
  const member = findRosterMember(members, person)
  if (!member) return undefined
  const { id, name, subtitle } = member
  const hasTwin = members.some((other) => other.id !== id && other.name === name)
  return subtitle && hasTwin ? fillPlaceholders('{name}（{subtitle}）', { name, subtitle }) : name
}

export function authorName(
  members: readonly GroupRosterEntry[],
  author: ResultComment['author'],
  tr: WorkbenchTranslate,
) {
  const own = author.name !== author.id && author.name
  return displayName(members, author) ?? (own || tr('原群成员'))
}

/** Those that are loaded, and those that the relay has found besides; the newest first. */
export function searchMatches(
  task: AssignedTask,
  query: string,
  loaded: readonly ResultComment[],
  found: readonly ResultComment[],
  nameOf: (author: ResultComment['author']) => string,
): SearchMatch[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return []
  const known = new Set(loaded.map(({ id }) => id))
  return [...loaded, ...found.filter(({ id }) => !known.has(id))]
    .filter((reply) => !isAssignmentRecord(task, reply))
    .map(({ author, createdAt, id, text }) => ({ id, authorName: nameOf(author), createdAt, text }))
    .filter((match) => [match.text, match.authorName].some((text) => text.toLowerCase().includes(wanted)))
    .sort((one, other) => other.createdAt - one.createdAt)
}

const wholeExcerpt = 90
const before = 24
const after = 56

interface Snippet {
  lead: string
  /** The words that were searched for, as they are written there. */
  hit: string
  rest: string
}

/** The part of a text in which the words stand that somebody searches for. */
export function searchMatchSnippet(text: string, query: string): Snippet {
  const folded = text.replace(/\s+/g, ' ').trim()
  const wanted = query.trim()
  const at = wanted ? folded.toLowerCase().indexOf(wanted.toLowerCase()) : -1
  if (at < 0) {
    const isCut = folded.length > wholeExcerpt
    return { lead: folded.slice(0, wholeExcerpt) + (isCut ? '…' : ''), hit: '', rest: '' }
  }
  const end = at + wanted.length
  const [from, to] = [Math.max(0, at - before), Math.min(folded.length, end + after)]
  return {
    lead: (from > 0 ? '…' : '') + folded.slice(from, at),
    hit: folded.slice(at, end),
    rest: folded.slice(end, to) + (to < folded.length ? '…' : ''),
  }
}
