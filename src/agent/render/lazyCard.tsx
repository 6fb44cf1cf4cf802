import type { ComponentType } from 'react'
import { onDemand } from '#ui/onDemand.tsx'
import styles from './lazyCard.module.css'

/** A card whose code is fetched when a message first needs it; until then an empty surface keeps its place. */
export const lazyCard = <Props extends object>(load: () => Promise<ComponentType<Props>>) =>
  onDemand(load, <div className={styles.place} />)
