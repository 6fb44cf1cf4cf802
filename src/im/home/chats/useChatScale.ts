import { useSyncExternalStore } from 'react'

const root = () => document.documentElement

function subscribe(listener: () => void) {
  const styles = new MutationObserver(listener)
  styles.observe(root(), { attributeFilter: ['style'] })
  return () => styles.disconnect()
}

const scale = () => Number(root().style.getPropertyValue('--im-font-scale')) || 1

/** How much larger than usual the user wants the texts of chats: rows that are placed by their height need to know. */
export const useChatScale = () => useSyncExternalStore(subscribe, scale)
