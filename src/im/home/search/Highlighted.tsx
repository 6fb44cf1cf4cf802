import { highlightRanges, type Range } from '#shared/names/query.ts'
import styles from './search.module.css'

/** A text with what was searched for marked in it. */
export const Highlighted = ({ text, ranges }: { text: string; ranges: readonly Range[] }) =>
  highlightRanges(text, ranges).map(({ isHit, text: piece }, at) =>
    isHit ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing else.
      <mark key={at} className={styles.hit}>
        {piece}
      </mark>
    ) : (
      piece
    ),
  )
