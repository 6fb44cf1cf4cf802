import { type ReactNode, useContext, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { ignoreEarlyTaps } from '../gestures/earlyTaps.ts'
import { PaneActiveContext } from '../layers/back.ts'
import { useInSight } from '../layers/laterPages.ts'
import { layerAt } from '../layers/layer.ts'
import { useTapBeside } from '../layers/tapBeside.ts'
import { useDialog } from '../layers/useDialog.ts'
import styles from './SheetBackdrop.module.css'

interface Props {
  /** Called for a tap beside the sheet, for Back and for Escape. */
  close: () => void
  /** Called for Back and Escape in its place. */
  back?: () => void
  /** Back goes to the screen that opened it. */
  leavesBack?: boolean
  /** Without it the sheet lies above whatever opened it. */
  zIndex?: number
  /** It comes by itself, so taps that were under way aren't meant for it. */
  unasked?: boolean
  /** What lies above it stays as bright as it is, for what is done in the sheet shows there. */
  clear?: boolean
  children: ReactNode
}

/** Dims the screen and holds a sheet at its bottom edge. */
export const SheetBackdrop = (props: Props) => (
  <PaneActiveContext value={useInSight()}>
    <Backdrop {...props} />
  </PaneActiveContext>
)

function Backdrop(props: Props) {
  const { close, back = close, leavesBack, zIndex, unasked, clear, children } = props
  const place = useRef<HTMLSpanElement>(null)
  const backdrop = useRef<HTMLDivElement>(null)
  const tapBeside = useTapBeside(close)
  const shown = useContext(PaneActiveContext)
  useLayoutEffect(() => {
    if (backdrop.current)
      backdrop.current.style.zIndex = String(zIndex ?? Math.max(20, layerAt(place.current)))
  }, [zIndex])
  useLayoutEffect(() => (unasked ? ignoreEarlyTaps(backdrop.current) : undefined), [unasked])
  useDialog(backdrop, back, { kind: 'sheet', leavesBack })

  return (
    <>
      <span ref={place} hidden />
      {createPortal(
        <div
          ref={backdrop}
          className={styles.backdrop}
          data-preserve-page-chrome
          data-clear={clear || undefined}
          hidden={!shown}
          tabIndex={-1}
          {...tapBeside}
        >
          {children}
        </div>,
        document.body,
      )}
    </>
  )
}
