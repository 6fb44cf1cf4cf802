import { type ReactNode, useContext, useLayoutEffect, useState } from 'react'
import { StageContext } from '../frame/StageContext.ts'
import { LongPictureZoom } from '../gestures/LongPictureZoom.ts'
import { Mover } from '../gestures/Mover.ts'
import { PictureZoom, type ZoomLimits } from '../gestures/PictureZoom.ts'
import type { Size } from '../gestures/zoom.ts'
import { ScrollColumn } from './ScrollColumn.ts'
import styles from './Zoomable.module.css'

interface Props {
  /** Its size on the stage; without one it fills the stage. */
  size: Size | undefined
  /** Whether it is read by scrolling. */
  long?: boolean
  /** Whether it stands in the middle: only that one is moved. */
  current: boolean
  limits?: ZoomLimits
  children: ReactNode
}

/** Puts a picture or a video where the gestures of the viewer around it can move it. */
export function Zoomable({ size, long = false, current, limits, children }: Props) {
  const stage = useContext(StageContext)!
  const [{ body, column, ...zooms }] = useState(() => {
    const body = new Mover()
    const column = new ScrollColumn()
    return { body, column, whole: new PictureZoom(body, limits), long: new LongPictureZoom(body, column) }
  })
  const zoom = long ? zooms.long : zooms.whole
  const { width, height } = size ?? stage.size

  useLayoutEffect(() => zoom.lay(stage.size, { width, height }), [zoom, stage.size, width, height])
  useLayoutEffect(() => {
    if (!current) return
    const leave = stage.gestures.show(zoom)
    return () => {
      leave()
      zoom.reset()
    }
  }, [current, zoom, stage.gestures])

  return (
    <div ref={column.attach} className={styles.column} data-long={long || undefined} tabIndex={-1}>
      <div ref={body.attach} className={styles.body} style={{ width, height }}>
        {children}
      </div>
    </div>
  )
}
