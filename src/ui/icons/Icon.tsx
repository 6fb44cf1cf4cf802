import styles from './Icon.module.css'
import { type IconName, iconPaths } from './iconPaths.ts'

const playback: ReadonlySet<IconName> = new Set(['stop', 'play', 'pause'])

const isFilled = (name: IconName, path: number) =>
  playback.has(name) || name === 'more' || (name === 'contrast' && path === 1)

interface Props {
  name: IconName
  size?: number
  /** Fills the size with lines of 2 px: for an icon that stands alone. Plain ones sit in a line of text. */
  full?: boolean
}

/** A decoration in the colour of the text around it; the control that holds it carries the name. */
export function Icon({ name, size = 20, full = false }: Props) {
  const paths = iconPaths[name].map((data, index) =>
    isFilled(name, index) ? (
      <path key={data} d={data} fill="currentColor" stroke="none" />
    ) : (
      <path key={data} d={data} vectorEffect={full ? 'non-scaling-stroke' : undefined} />
    ),
  )
  return (
    <svg
      className={styles.icon}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={full ? 2 : 1.75}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
    >
      {full ? (
        <g transform={`translate(12 12) scale(${playback.has(name) ? 2.1 : 1.55}) translate(-12 -12)`}>
          {paths}
        </g>
      ) : (
        paths
      )}
    </svg>
  )
}
