import type { MapLocation } from '#shared/text/locationBlocks.ts'
import { Icon } from '#ui/Icon.tsx'
import styles from './message.module.css'

/** Names a place that a message points to. */
export const PlaceLine = ({ location: { name, address, lat, lng } }: { location: MapLocation }) => (
  <p className={styles.file}>
    <Icon name="pin" size={18} full />
    <span>{[name, address].filter(Boolean).join(' · ') || `${lat}, ${lng}`}</span>
  </p>
)
