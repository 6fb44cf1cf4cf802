import type { ResultComment } from '../records/comment.ts'
import type { ParticipantRef } from '../records/fields.ts'

/** The comment that somebody is answering, maybe with a passage of it. */
export interface ReplyTarget extends Pick<ResultComment, 'author' | 'id' | 'text'> {
  quotedText?: string
}

export function withQuote(text: string, target?: Pick<ReplyTarget, 'quotedText'>): string {
  const said = text.trim()
  if (!target?.quotedText) return said
  const quote = target.quotedText
    .split('\n')
    .map((line) => `> ${line}`)
    .join('\n')
  return said ? `${quote}\n\n${said}` : quote
}

export const isSame = (one: ParticipantRef, other: ParticipantRef) =>
  one.kind === other.kind && one.id === other.id

/** Whom a text notifies: colleagues and bots hear of answers to what they have said. */
export function withAuthor(
  mentions: readonly ParticipantRef[],
  target: Pick<ReplyTarget, 'author'> | undefined,
  members: readonly ParticipantRef[],
): readonly ParticipantRef[] {
  const author = target?.author
  if (!author || author.kind === 'human' || mentions.some((mention) => isSame(mention, author)))
    return mentions
  const isHere = members.length === 0 || members.some((member) => isSame(member, author))
  return isHere ? [...mentions, { kind: author.kind, id: author.id }] : mentions
}
