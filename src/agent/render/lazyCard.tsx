import { type ComponentType, useSyncExternalStore } from 'react'
import { onFirstUse } from '#shared/onFirstUse.ts'
import styles from './lazyCard.module.css'

/** A card whose code is fetched when a message first needs it; until then an empty surface keeps its place. */
export function lazyCard<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  const card = onFirstUse(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each row of the table of cards
  return function LazyCard(props: Props) {
    const Card = useSyncExternalStore(card.subscribe, card.snapshot)
    return Card ? <Card {...props} /> : <div className={styles.place} />
  }
}
