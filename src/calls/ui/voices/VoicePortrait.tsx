/*
 * Layers a face from back to front: the outline of the head, what is special to this voice, then
 * the eyes and the mouth that all faces share.
 */
import { portraitOf } from './portraits.ts'
import styles from './VoicePortrait.module.css'

/** The small face of a call voice, or nothing for one that nobody knows. */
export function VoicePortrait({ id }: { id: string }) {
  const portrait = portraitOf(id)
  if (!portrait) return null
  const [color, head, { filled, drawn }] = portrait
  // `color` is set here because the `currentColor` fills below take it from there.
  return (
    <svg className={styles.portrait} style={{ color }} viewBox="0 0 48 48" aria-hidden="true">
      <path className={styles.head} d={head} />
      <g className={styles.features}>
        {filled && <path d={filled} fill="currentColor" />}
        {drawn && <path className={styles.line} d={drawn} />}
      </g>
      <circle cx="17" cy="25" r="1.8" fill="currentColor" />
      <circle cx="31" cy="25" r="1.8" fill="currentColor" />
      <path className={styles.line} d="M21.5 29.5q2.5 2.2 5 0" />
    </svg>
  )
}
