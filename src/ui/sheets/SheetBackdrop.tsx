import { type ReactNode, useLayoutEffect, useRef } from 'react'
import { ignoreEarlyTaps } from '../gestures/earlyTaps.ts'
import { OverPage } from '../layers/OverPage.tsx'
import { useTapBeside } from '../layers/tapBeside.ts'
import { useDialog } from '../layers/useDialog.ts'
import styles from './SheetBackdrop.module.css'

interface BackdropProps {
  /** Called for a tap beside the sheet, for Back and for Escape. */
  close: () => void
  /** Called for Back and Escape in its place. */
  back?: () => void
  /** Back goes to the screen that opened it. */
  leavesBack?: boolean
  /** It comes by itself, so taps that were under way aren't meant for it. */
  unasked?: boolean
  /** What lies above it stays as bright as it is, for what is done in the sheet shows there. */
  clear?: boolean
  children: ReactNode
}

interface Props extends BackdropProps {
  /** It lies at least this high, and above whatever opened it in any case. */
  zIndex?: number
}

const sheetLayer = 20

/** Dims the screen and holds a sheet at its bottom edge. */
export const SheetBackdrop = ({ zIndex = sheetLayer, ...props }: Props) => (
  <OverPage layer={zIndex}>
    <Backdrop {...props} />
  </OverPage>
)

function Backdrop({ close, back = close, leavesBack, unasked, clear, children }: BackdropProps) {
  const backdrop = useRef<HTMLDivElement>(null)
  const tapBeside = useTapBeside(close)
  useLayoutEffect(() => (unasked ? ignoreEarlyTaps(backdrop.current) : undefined), [unasked])
  useDialog(backdrop, back, { kind: 'sheet', leavesBack })
  return (
    <div
      ref={backdrop}
      className={styles.backdrop}
      data-preserve-page-chrome
      data-clear={clear || undefined}
      tabIndex={-1}
      {...tapBeside}
    >
      {children}
    </div>
  )
}
