import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { listen } from '#shared/events.ts'
import styles from './openLayer.module.css'

/**
 * Lays something over every page that belongs to none of them; the answer takes it away. `close` is called when its user
 * follows a notification to one of them.
 */
export function openLayer(content: ReactNode, close: () => void) {
  const layer = document.createElement('div')
  layer.className = styles.layer!
  document.body.append(layer)
  const root = createRoot(layer)
  root.render(content)
  const stop = listen('tovra:notification-followed', close)
  return () => {
    stop()
    setTimeout(() => {
      root.unmount()
      layer.remove()
    })
  }
}
