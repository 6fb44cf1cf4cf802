import { splitResultShares } from '#shared/results/resultCards.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { type MapLocation, parseLocationSegments } from '#shared/text/locationBlocks.ts'

export type TextPart =
  | { kind: 'text'; text: string }
  | { kind: 'place'; place: MapLocation }
  | { kind: 'result'; share: ResultShare }
  | { kind: 'miniApp'; title: string | undefined }

/** Alone in its line, if wanted with a title. */
const miniAppLine =
  /^(?:\[((?:\\.|[^\]\\\n]){1,240})\]\(pemberlo:\/\/miniapp\/[^\s()]+\)|pemberlo:\/\/miniapp\/[^\s()]+)[ \t]*$/m

/** A text cut at what stands in it as a card. */
export function textParts(text: string): TextPart[] {
  const parts = splitResultShares(text).flatMap((part): TextPart[] =>
    part.type === 'result'
      ? [{ kind: 'result', share: part.share }]
      : aroundMiniApps(part.text).flatMap(aroundPlaces),
  )
  return parts.length > 1 ? parts.filter((part) => part.kind !== 'text' || part.text.trim()) : parts
}

const mostCards = 8

function aroundMiniApps(text: string, cards = 0): TextPart[] {
  // In code a link is an example.
  const link =
    cards < mostCards &&
    text.includes('pemberlo://miniapp/') &&
    !/```|~~~/.test(text) &&
    miniAppLine.exec(text)
  if (!link) return [{ kind: 'text', text }]
  const title = link[1]?.replace(/\\(.)/g, '$1')
  return [
    { kind: 'text', text: text.slice(0, link.index) },
    { kind: 'miniApp', title },
    ...aroundMiniApps(text.slice(link.index + link[0].length), cards + 1),
  ]
}

function aroundPlaces(part: TextPart): TextPart[] {
  if (part.kind !== 'text') return [part]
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
    return part.kind === 'result' ? part.share.title : part.title
  }
  return textParts(text).map(wordsIn).join('\n')
}

/** Cards stand for themselves, without a bubble around them. */
export function isOnlyCards(text: string) {
  if (!text.includes('pemberlo://')) return false
  return textParts(text).every(({ kind }) => kind === 'result' || kind === 'miniApp')
}
