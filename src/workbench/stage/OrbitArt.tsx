/*
 * Draws a decorative SVG of rings and badges around a briefcase, hidden from screen readers.
 * Coordinates belong to a fixed 300 by 300 view box centred on 150,150, so the size scales the
 * whole without touching them: at 224, the radius of 36 comes out near 27 pixels. Each ring shares
 * a group with its badges or dots, so a transform on the group moves them together.
 */
import styles from './OrbitArt.module.css'
import { useBotColors } from './useBotColors.ts'

/** Work that circles around a briefcase. */
export function OrbitArt({ size }: { size: number }) {
  // Colours the one badge and dot at x 78, which is 150 minus the middle ring's radius of 72.
  // Whoever changes a ring's radius must move what sits on it as well.
  const { ink: bot } = useBotColors()
  return (
    <svg className={styles.art} width={size} height={size} viewBox="0 0 300 300" aria-hidden="true">
      <circle className={styles.glow} cx="150" cy="150" r="118" />
      <g className={styles.radar}>
        <circle cx="150" cy="150" r="36" />
        <circle cx="150" cy="150" r="36" />
      </g>
      <g className={styles.outer}>
        <circle cx="150" cy="150" r="106" strokeDasharray="4 7" opacity="0.6" />
        <circle className={styles.badge} cx="150" cy="44" r="13" />
        <path d="m144.5 44.5 4 4 7.5-8" />
        <circle className={styles.badge} cx="242" cy="203" r="12" />
        <path d="M238 197h5l3.5 3.5v8.5H238z" />
      </g>
      <g className={styles.middle}>
        <circle cx="150" cy="150" r="72" strokeDasharray="2 6" opacity="0.6" />
        <circle className={styles.badge} cx="78" cy="150" r="10" stroke={bot} />
        <circle className={styles.dot} cx="78" cy="150" r="3.5" style={{ fill: bot }} />
        <circle className={styles.dot} cx="222" cy="150" r="4" />
      </g>
      <g className={styles.inner}>
        <circle cx="150" cy="150" r="46" opacity="0.3" />
        <circle className={styles.dot} cx="150" cy="104" r="2.6" />
      </g>
      <g className={styles.core}>
        <rect x="122" y="122" width="56" height="56" rx="16" />
        <path d="M140 143h20a4 4 0 0 1 4 4v13a4 4 0 0 1-4 4h-20a4 4 0 0 1-4-4v-13a4 4 0 0 1 4-4M144 143v-3a4 4 0 0 1 4-4h4a4 4 0 0 1 4 4v3M136 153h28" />
      </g>
    </svg>
  )
}
