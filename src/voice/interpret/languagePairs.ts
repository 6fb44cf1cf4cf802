import { languageCodes } from './languages.ts'

/** A direction in which somebody can be interpreted, with whatever else the relay says of it. */
export interface LanguagePair {
  readonly source: string
  readonly target: string
  /** "s2t" gives captions only; anything else, or nothing, gives speech too. */
  readonly mode?: unknown
}

export const isCaptionsOnly = ({ mode }: LanguagePair) => mode === 's2t'

/** The two languages the other way round. */
export const swapLanguagePair = ({ source, target }: LanguagePair): LanguagePair => ({
  source: target,
  target: source,
})

/** What the relay offers from one language to the other. */
export const directionOf = (pairs: readonly LanguagePair[], source: string, target: string) =>
  pairs.find((pair) => pair.source === source && pair.target === target)

/** Whether one of the two languages is interpreted into the other, whichever way. */
export const supportsLanguagePair = (pairs: readonly LanguagePair[], one: string, other: string) =>
  (directionOf(pairs, one, other) ?? directionOf(pairs, other, one)) !== undefined

/** Everything from Chinese, then from English: two people need one of them between them. */
const candidates: readonly LanguagePair[] = ['zh', 'en'].flatMap((source) =>
  languageCodes
    .filter((target) => target !== source && target !== 'zh')
    .map((target) => ({ source, target })),
)

/** Pairs in which two people understand each other: spoken both ways, or written at least one way. */
export const offeredLanguagePairs = (pairs: readonly LanguagePair[]): readonly LanguagePair[] =>
  candidates.filter(({ source, target }) => {
    const [there, back] = [directionOf(pairs, source, target), directionOf(pairs, target, source)]
    return (there && back) || [there, back].some((pair) => pair && isCaptionsOnly(pair))
  })
