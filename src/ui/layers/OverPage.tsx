import { type CSSProperties, type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useInSight } from './laterPages.ts'
import { layerAt } from './layer.ts'
import styles from './OverPage.module.css'
import { PaneShown } from './PaneShown.tsx'
import { useSilenceAway } from './useSilenceAway.ts'

interface Props {
  /** It lies at least this high, and above whatever opened it in any case. */
  layer?: number
  children: ReactNode
}

const fullScreenLayer = 21

/**
 * Covers the whole page, above whatever opened it. While the pane around the caller is out of sight, so is this, with all
 * that was opened from it; afterwards it is as it was left.
 */
export function OverPage({ layer = fullScreenLayer, children }: Props) {
  const origin = useRef<HTMLSpanElement>(null)
  const cover = useRef<HTMLDivElement>(null)
  const isShown = useInSight()
  const [hasBegun, setHasBegun] = useState(isShown)
  if (isShown && !hasBegun) setHasBegun(true)
  useLayoutEffect(() => {
    const lowest = Math.max(layer, layerAt(origin.current))
    cover.current?.style.setProperty('--layer', String(lowest))
  }, [hasBegun, layer])
  useSilenceAway(cover, isShown)
  if (!hasBegun) return null
  return (
    <>
      <span ref={origin} hidden />
      {createPortal(
        <div
          ref={cover}
          className={styles.cover}
          // What opens from it at the same moment asks for it first.
          style={{ '--layer': layer } as CSSProperties}
          inert={!isShown}
        >
          <PaneShown value={isShown}>{children}</PaneShown>
        </div>,
        document.body,
      )}
    </>
  )
}
