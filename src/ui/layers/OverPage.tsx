import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { useInSight } from './laterPages.ts'
import { layerAt } from './layer.ts'
import styles from './OverPage.module.css'

const fullScreenLayer = 21

/** Covers the whole page, above whatever opened it, and only while the pane around the caller is shown. */
export function OverPage({ children }: { children: ReactNode }) {
  const origin = useRef<HTMLSpanElement>(null)
  const layer = useRef<HTMLDivElement>(null)
  const shown = useInSight()
  useLayoutEffect(() => {
    if (layer.current) layer.current.style.zIndex = String(Math.max(fullScreenLayer, layerAt(origin.current)))
  }, [shown])
  if (!shown) return null
  return (
    <>
      <span ref={origin} hidden />
      {createPortal(
        <div ref={layer} className={styles.layer}>
          {children}
        </div>,
        document.body,
      )}
    </>
  )
}
