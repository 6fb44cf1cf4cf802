/** A part of a text: a word, a mark, or the white space between them. */
interface WordSegment {
  text: string
  /** Its place, in UTF-16 units. */
  index: number
  isWord: boolean
}

/** Characters that stand side by side without a blank: Chinese, kana and Hangul. */
const cjkCharPattern = /[\u3400-\u4dbf\u4e00-\u9fff\uf900-\ufaff\u3040-\u30ff\uac00-\ud7af]/

const segmenter = 'Segmenter' in Intl ? new Intl.Segmenter(undefined, { granularity: 'word' }) : undefined

export function segmentWords(text: string): WordSegment[] {
  if (!segmenter) return splitWordsFallback(text)
  return Array.from(segmenter.segment(text), ({ index, isWordLike, segment }) => ({
    text: segment,
    index,
    isWord: isWordLike === true || segment.trim() !== '',
  }))
}

const parts = new RegExp(
  String.raw`(\s+)|\w+(?:[.'’-]\w+)*|${cjkCharPattern.source}|(?:(?!\s|\w|${cjkCharPattern.source}).)+`,
  'gsu',
)

/** For browsers that know nothing of words. */
export const splitWordsFallback = (text: string): WordSegment[] =>
  Array.from(text.matchAll(parts), ({ 0: part, 1: space, index }) => ({
    text: part,
    index,
    isWord: space === undefined,
  }))

/** The chosen words as one text. Neighbours keep what stands between them; others get a blank, but for Chinese. */
export function joinSelectedWords(segments: readonly WordSegment[], selected: ReadonlySet<number>): string {
  let joined = ''
  let last = ''
  /** What stands since the last chosen word; nothing when another word does. */
  let gap: string | undefined
  for (const [at, { isWord, text }] of segments.entries()) {
    if (!isWord) {
      if (gap !== undefined) gap += text
    } else if (selected.has(at)) {
      if (last) joined += gap ?? blankBetween(last, text)
      joined += text
      last = text
      gap = ''
    } else {
      gap = undefined
    }
  }
  return joined
}

const blankBetween = (before: string, after: string) =>
  cjkCharPattern.test(before.at(-1) ?? '') && cjkCharPattern.test(after.charAt(0)) ? '' : ' '
