/*
 * Cuts a text into plain pieces and mentions, in order and without loss, so that the pieces joined
 * give the text again. findMentions decides where the mentions are, and the tokens tell which of
 * them mean the reader.
 */
import { findMentions } from '#shared/im/mentions.ts'

/** A name that may follow an "@" in a conversation. */
export interface MentionToken {
  t: string
  /** It means the signed-in user. */
  me?: boolean
}

type MentionSegment = { kind: 'text'; text: string } | { kind: 'at'; text: string; me?: true }

export function mentionSegments(text: string, tokens: readonly MentionToken[]): MentionSegment[] {
  // Tokens with an empty name are dropped; if none is left, the whole text comes back as one
  // piece.
  const people = tokens.flatMap(({ t }) => (t ? [{ username: t }] : []))
  const mentions = text.includes('@') && people.length ? findMentions(text, people) : []
  if (!mentions.length) return [{ kind: 'text', text }]
  const mine = new Set(tokens.flatMap(({ t, me }) => (me ? [t.toLowerCase()] : [])))
  const segments: MentionSegment[] = []
  let end = 0
  for (const mention of mentions) {
    if (mention.start > end) segments.push({ kind: 'text', text: text.slice(end, mention.start) })
    segments.push({
      kind: 'at',
      text: text.slice(mention.start, mention.end),
      ...(mine.has(mention.name.toLowerCase()) && { me: true }),
    })
    end = mention.end
  }
  if (end < text.length) segments.push({ kind: 'text', text: text.slice(end) })
  return segments
}
