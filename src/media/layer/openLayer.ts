import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import styles from './openLayer.module.css'

/** Lays something over every page that belongs to none of them; the answer takes it away. */
export function openLayer(content: ReactNode) {
  const layer = document.createElement('div')
  layer.className = styles.layer!
  document.body.append(layer)
  const root = createRoot(layer)
  root.render(content)
  return () => {
    setTimeout(() => {
      root.unmount()
      layer.remove()
    })
  }
}
