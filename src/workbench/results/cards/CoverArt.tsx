/*
 * Draws a cover from a result's own data: `coverArtFor` picks the motif and the words,
 * `CoverMotif` draws the background, and the kicker and optional caption follow it.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { resultKindIcons } from '../resultContent.ts'
import styles from './CoverArt.module.css'
import { CoverMotif } from './CoverMotif.tsx'
import { coverArtFor } from './coverArt.ts'

/** Stands in for the picture that a result doesn't have. */
export function CoverArt({ result, fallbackLabel }: { result: WorkbenchResult; fallbackLabel: string }) {
  const { caption, darkBackdrop, kicker, motif } = coverArtFor(result, fallbackLabel)
  // A false `darkBackdrop` becomes undefined, which leaves the attribute out; `data-dark="false"`
  // would still match a selector that only asks for its presence.
  return (
    <span className={styles.cover} data-motif={motif} data-dark={darkBackdrop || undefined}>
      <CoverMotif motif={motif} />
      <span className={styles.kicker}>{kicker}</span>
      {caption && (
        <span className={styles.caption}>
          <Icon name={resultKindIcons[result.kind]} size={12} full />
          <span>{caption}</span>
        </span>
      )}
    </span>
  )
}
