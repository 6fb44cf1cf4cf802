/*
 * Holds the line drawings for empty places as SVG fragments and draws the one asked for. Each
 * drawing is split into three parts, which `SceneArt` wraps in groups of their own so that the
 * stylesheet can bring them in one by one.
 */
import type { ReactNode } from 'react'
import styles from './SceneArt.module.css'

export type Scene = 'profile' | 'message' | 'colleague' | 'code'

/**
 * The order within each triple matters twice: parts enter in that order, and later ones are
 * painted over earlier ones, as the second bubble of `message` is over the first. Coordinates
 * belong to the 144 by 104 view box; the cards of `colleague`, for instance, are 34 wide with gaps
 * of 7 and all centred on y = 52. Segments such as `h.01` mark points, not lines.
 */
const drawings: Record<Scene, readonly [ReactNode, ReactNode, ReactNode]> = {
  profile: [
    <rect key="1" className={styles.surface} x="24" y="16" width="96" height="72" rx="14" />,
    <circle key="2" className={styles.accentFill} cx="50" cy="46" r="12" />,
    <path key="3" d="M74 41h30M74 52h20M38 72h68" />,
  ],
  message: [
    <g key="1">
      <path
        className={styles.surface}
        d="M30 14h50a14 14 0 0 1 14 14v10a14 14 0 0 1-14 14H44L30 62V52a14 14 0 0 1-14-14V28a14 14 0 0 1 14-14Z"
      />
      <path d="M34 28h40M34 38h24" />
    </g>,
    <path
      key="2"
      className={styles.accentFill}
      d="M74 48h40a14 14 0 0 1 14 14v8a14 14 0 0 1-14 14v10L102 84H74a14 14 0 0 1-14-14v-8a14 14 0 0 1 14-14Z"
    />,
    <path key="3" className={styles.dots} d="M82 66h.01M94 66h.01M106 66h.01" />,
  ],
  colleague: [
    <g key="1">
      <rect className={styles.surface} x="14" y="24" width="34" height="56" rx="10" />
      <circle cx="31" cy="43" r="7" />
      <path d="M23 64h16" />
    </g>,
    <g key="2">
      <rect className={styles.accentFill} x="55" y="16" width="34" height="72" rx="10" />
      <circle className={styles.accent} cx="72" cy="40" r="8" />
      <path className={styles.accent} d="M63 64h18M67 73h10" />
    </g>,
    <g key="3">
      <rect className={styles.surface} x="96" y="24" width="34" height="56" rx="10" />
      <circle cx="113" cy="43" r="7" />
      <path d="M105 64h16" />
    </g>,
  ],
  code: [
    <g key="1">
      <rect className={styles.surface} x="20" y="14" width="104" height="76" rx="12" />
      <path d="M20 32h104M31 23h.01M39 23h.01M47 23h.01" />
    </g>,
    <path key="2" d="M34 46h30M44 57h36M44 68h20" />,
    <path key="3" className={styles.accent} d="M74 63v11" />,
  ],
}

/** The line drawing of an empty place; its three parts enter in turn while `data-playing` stands above it. */
export function SceneArt({ scene, width = 144 }: { scene: Scene; width?: number }) {
  // With only a width given, the view box sets the proportions: 180 wide is 130 high unless styles
  // say otherwise. The drawing is hidden from screen readers, so any meaning has to be in the
  // words around it.
  const [first, second, third] = drawings[scene]
  return (
    <svg className={styles.art} width={width} viewBox="0 0 144 104" aria-hidden="true">
      <g className={styles.part}>{first}</g>
      <g className={styles.part}>{second}</g>
      <g className={styles.part}>{third}</g>
    </svg>
  )
}
