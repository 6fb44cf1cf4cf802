/*
 * Draws a small picture for a model, picked from a fixed list by an index that `modelSceneGlyph`
 * derives from the model's key.
 */
import styles from './ModelGlyph.module.css'
import { modelSceneGlyph } from './modelSceneGlyph.ts'

/** Small scenes, one for each family of models. */
const modelSceneGlyphs = [
  <path key="waves" d="M3 10.5c3.7-4 7.3-4 11 0s7.3 4 11 0M3 17.5c3.7-4 7.3-4 11 0s7.3 4 11 0" />,
  <g key="peaks">
    <path d="M3 22 10.5 9.5l4.5 7 3-4L25 22Z" />
    <circle cx="20.5" cy="7.5" r="2.2" />
  </g>,
  <g key="orbit">
    <circle cx="14" cy="14" r="4" />
    <ellipse cx="14" cy="14" rx="11" ry="4.6" transform="rotate(-28 14 14)" />
  </g>,
  <path key="moon" d="M22 17a9 9 0 1 1-9.5-11.5A7.2 7.2 0 0 0 22 17ZM21 4.5v5M18.5 7h5" />,
  <path key="crystal" d="M14 4l8 6.5L14 24 6 10.5ZM6 10.5h16M11 10.5 14 24l3-13.5" />,
  <path key="leaf" d="M8 20C4 11 12 4.5 24 5c.5 12-7 19.5-16 15ZM5 24c2-5 6-9 11-11.5" />,
]

/**
 * The drawings use coordinates of a 28 by 28 box, so `viewBox` must stay as it is if the size
 * changes. An index outside the list would leave the picture empty. It is hidden from screen
 * readers.
 */
export const ModelGlyph = ({ modelKey }: { modelKey: string }) => (
  <svg className={styles.glyph} width={28} height={28} viewBox="0 0 28 28" aria-hidden="true">
    {modelSceneGlyphs[modelSceneGlyph(modelKey)]}
  </svg>
)
