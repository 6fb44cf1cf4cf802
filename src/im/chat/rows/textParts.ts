import type { MiniAppShare } from '#shared/miniapps/share.ts'
import { type MiniAppSegment, splitMiniAppLinks } from '#shared/miniapps/shareLinks.ts'
import { splitResultShares } from '#shared/results/resultCards.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { type MapLocation, parseLocationSegments } from '#shared/text/locationBlocks.ts'

export type TextPart =
  | { kind: 'text'; text: string }
  | { kind: 'place'; place: MapLocation }
  | { kind: 'result'; share: ResultShare }
  | { kind: 'miniApp'; share: MiniAppShare }

/** A text cut at what stands in it as a card. */
export function textParts(text: string): TextPart[] {
  const parts = splitResultShares(text).flatMap((part): TextPart[] =>
    part.type === 'result'
      ? [{ kind: 'result', share: part.share }]
      : splitMiniAppLinks(part.text).flatMap(aroundPlaces),
  )
  return parts.length > 1 ? parts.filter((part) => part.kind !== 'text' || part.text.trim()) : parts
}

function aroundPlaces(part: MiniAppSegment): TextPart[] {
  if (part.type === 'miniapp') {
    const { type: _, ...share } = part
    return [{ kind: 'miniApp', share }]
  }
  return parseLocationSegments(part.text).map((segment) =>
    segment.type === 'text'
      ? { kind: 'text', text: segment.text }
      : { kind: 'place', place: segment.location },
  )
}

/** What decides on how long a text is: a card says its title, however much its link carries. */
export function wordsToFold(text: string) {
  if (!text.includes('pemberlo://')) return text
  const wordsIn = (part: TextPart) => {
    if (part.kind === 'text') return part.text
    if (part.kind === 'place') return part.place.name
    return part.share.title
  }
  return textParts(text).map(wordsIn).join('\n')
}

/** Cards stand for themselves, without a bubble around them. */
export function isOnlyCards(text: string) {
  if (!text.includes('pemberlo://')) return false
  return textParts(text).every(({ kind }) => kind === 'result' || kind === 'miniApp')
}
