import type { MapLocation } from '#shared/text/locationBlocks.ts'
import { Icon } from '#ui/Icon.tsx'
import styles from './message.module.css'
import { placeName } from './placeName.ts'

/** Names a place that a message points to. */
export const PlaceLine = ({ location }: { location: MapLocation }) => (
  <p className={styles.file}>
    <Icon name="pin" size={18} full />
    <span>{placeName(location)}</span>
  </p>
)
