/*
 * Draws the assistant's face as one SVG whose parts depend on the mood. Mouth, eyes, sparkle and
 * thought bubbles are chosen here, while `data-mood` hands the same mood to the stylesheet. It
 * keeps no state, so the parent decides when the mood changes.
 */
import styles from './AssistantMascot.module.css'

/**
 * Each mood has a mouth of its own below; a new one without a branch there would be drawn with
 * none, and with the eyes of `idle`.
 */
export type Mood = 'idle' | 'happy' | 'thinking' | 'dragging'

/**
 * The lower half of a disc, 8 wide and centred on x 32, the middle of the face.
 */
const smile = 'M28 44h8a4 4 0 0 1-8 0'
/**
 * Two arcs around x 25 and 39, where `Eyes` has its open eyes, so nothing jumps sideways when they
 * close.
 */
const closedEyes = 'M21.6 39.4q3.4-5 6.8 0M35.6 39.4q3.4-5 6.8 0'

/** The face of the workbench's assistant. */
export function AssistantMascot({ mood = 'idle', size = 44 }: { mood?: Mood; size?: number }) {
  // Shapes are placed in a box of 64 by 64 whatever the size: at 32 a unit is half a pixel. Screen
  // readers skip the drawing, so a mood that matters has to be told in words elsewhere.
  return (
    <svg
      className={styles.mascot}
      data-mood={mood}
      width={size}
      height={size}
      viewBox="0 0 64 64"
      aria-hidden="true"
    >
      <ellipse cx="32" cy="61" rx="14" ry="2" className={styles.shadow} />
      <g className={styles.body}>
        <g className={styles.sprout}>
          <path d="M32 21v-8" className={styles.stem} />
          <path d="M31.4 15.4C24.6 16 20.6 12.6 20 6.4c6.4-.2 10.8 3 11.4 9M32.6 15.4c.6-6 5-9.2 11.4-9-.6 6.2-4.6 9.6-11.4 9" />
        </g>
        <ellipse cx="14.5" cy="46" rx="4.2" ry="5" className={styles.paw} data-side="left" />
        <ellipse cx="49.5" cy="46" rx="4.2" ry="5" className={styles.paw} data-side="right" />
        <circle cx="32" cy="39.5" r="20" />
        <g className={styles.face}>
          <path d="M13.7 47.5a20 20 0 0 0 36.6 0 26 26 0 0 1-36.6 0" opacity=".16" />
          <ellipse cx="20" cy="44" rx="2.8" ry="1.8" className={styles.cheek} />
          <ellipse cx="44" cy="44" rx="2.8" ry="1.8" className={styles.cheek} />
          {mood === 'happy' ? <path d={closedEyes} className={styles.line} /> : <Eyes mood={mood} />}
          {mood === 'happy' && <path d={smile} />}
          {mood === 'idle' && <path d="M28.6 45.4q1.7 1.8 3.4 0 1.7 1.8 3.4 0" className={styles.thinLine} />}
          {mood === 'thinking' && <circle cx="33.4" cy="46" r="1.8" />}
          {mood === 'dragging' && <circle cx="32" cy="46.4" r="2.4" />}
        </g>
      </g>
      {mood === 'happy' && (
        <path d="M56 12q.6 4.4 5 5-4.4.6-5 5-.6-4.4-5-5 4.4-.6 5-5" className={styles.sparkle} />
      )}
      {mood === 'thinking' && (
        <g className={styles.thoughts}>
          <circle cx="52" cy="22" r="1.8" />
          <circle cx="56.5" cy="16.5" r="2.3" />
          <circle cx="60" cy="9.5" r="2.8" />
        </g>
      )}
    </svg>
  )
}

function Eyes({ mood }: { mood: Mood }) {
  // Since y grows downwards, thinking looks up and to the right, towards the bubbles. The shift
  // sits on a group of its own, so a CSS transform on the inner one can't replace it.
  const [dx, dy] = mood === 'thinking' ? [1.4, -1.4] : [0, mood === 'dragging' ? -0.4 : 0]
  // Half the height of an eye: 8.8 in all while dragged, otherwise 8.1.
  const height = mood === 'dragging' ? 4.4 : 4.05
  return (
    <g transform={`translate(${dx} ${dy})`}>
      <g className={styles.eyes}>
        <ellipse cx="25" cy="38" rx="3" ry={height} />
        <ellipse cx="39" cy="38" rx="3" ry={height} />
        <circle cx="26.2" cy="36.2" r="1.1" className={styles.highlight} />
        <circle cx="40.2" cy="36.2" r="1.1" className={styles.highlight} />
      </g>
    </g>
  )
}
