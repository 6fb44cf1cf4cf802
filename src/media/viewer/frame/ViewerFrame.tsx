import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useHiddenStatusBar } from '#ui/theme/useHiddenStatusBar.ts'
import type { Pages } from '../gestures/PageStrip.ts'
import type { Presses } from '../gestures/ViewerGestures.ts'
import { watchFingers } from '../gestures/watchFingers.ts'
import { StageContext } from './StageContext.ts'
import { useOpenAnimation } from './useOpenAnimation.ts'
import { type ShownPage, usePlace } from './usePlace.ts'
import { useStageSize } from './useStageSize.ts'
import styles from './ViewerFrame.module.css'
import { ViewerMotion } from './ViewerMotion.ts'
import { pressViewerKey } from './viewerKeys.ts'

interface Props {
  label: string
  onClose: () => void
  page: ShownPage
  /** Its neighbours; without them there is this one page. */
  pages?: Pages
  /** Draws the page itself (0) or a neighbour. */
  pane: (step: -1 | 0 | 1) => ReactNode
  presses?: Presses
  /** Keeps what stands below the picture off it. */
  raised?: boolean
  /** Uses the margins at the sides, too. */
  wide?: boolean
  /** The controls around the stage. */
  children: ReactNode
}

const alone: Pages = { next: false, previous: false, turn: () => {} }

/** What happens in a viewer is no business of the message that opened it, though React would tell it. */
const stay = (event: SyntheticEvent) => event.stopPropagation()
const contained = {
  onClick: stay,
  onDoubleClick: stay,
  onPointerDown: stay,
  onPointerMove: stay,
  onPointerUp: stay,
  onPointerCancel: stay,
  onTouchStart: stay,
  onTouchMove: stay,
  onTouchEnd: stay,
  onTouchCancel: stay,
  onWheel: stay,
}

/** Pictures or a video on the whole screen, black, moved by fingers, mouse and keys. */
export function ViewerFrame(props: Props) {
  const { label, onClose, page, pages = alone, pane, presses, raised, wide, children } = props
  const root = useRef<HTMLDivElement>(null)
  const area = useRef<HTMLDivElement>(null)
  const stage = useRef<HTMLDivElement>(null)
  const [motion] = useState(() => new ViewerMotion())
  const size = useStageSize(area)
  const place = usePlace(page)

  useDialog(root, onClose, { kind: wide ? 'page' : 'column' })
  useHiddenStatusBar()
  useOpenAnimation(root, stage)

  useEffect(() => watchFingers(area.current!, motion.gestures), [motion])
  useLayoutEffect(() => {
    motion.attach(root.current, stage.current)
    return () => motion.attach(null, null)
  }, [motion])
  useLayoutEffect(() => {
    motion.close = onClose
    motion.gestures.presses = presses ?? {}
    motion.strip.pages = { ...pages, turn: (step) => flushSync(() => pages.turn(step)) }
  })
  useLayoutEffect(() => motion.strip.show(place), [motion, place])
  useLayoutEffect(() => motion.resize(size), [motion, size])

  const pressed = (event: KeyboardEvent) => {
    event.stopPropagation()
    const { target, currentTarget, altKey, ctrlKey, metaKey } = event
    const isOwn = currentTarget.contains(target as Node) && !(target instanceof HTMLInputElement)
    if (isOwn && !altKey && !ctrlKey && !metaKey && pressViewerKey(event.key, motion)) event.preventDefault()
  }
  /** A finger has its own long press; the mouse and the keyboard have this. */
  const askedForMenu = (event: MouseEvent) => {
    event.stopPropagation()
    event.preventDefault()
    if ((event.nativeEvent as PointerEvent).pointerType !== 'touch') presses?.hold?.()
  }

  return (
    <div
      ref={root}
      role="dialog"
      aria-modal="true"
      aria-label={label}
      tabIndex={-1}
      className={styles.viewer}
      data-raised={raised || undefined}
      data-wide={wide || undefined}
      {...contained}
      onKeyDown={pressed}
      onContextMenu={askedForMenu}
    >
      {/* biome-ignore lint/a11y: keys and screen readers have Escape and the close button */}
      <div ref={motion.attachBackdrop} className={styles.backdrop} onClick={onClose} />
      <div ref={area} className={styles.area}>
        <div ref={stage} className={styles.stage}>
          <div ref={motion.row.attach} className={styles.row}>
            <StageContext value={{ size, gestures: motion.gestures }}>
              {([-1, 0, 1] as const).map(
                (step) =>
                  (step === 0 || (step < 0 ? pages.previous : pages.next)) && (
                    <div key={place + step} className={styles.pane} data-step={step} aria-hidden={step !== 0}>
                      {pane(step)}
                    </div>
                  ),
              )}
            </StageContext>
          </div>
        </div>
      </div>
      {children}
    </div>
  )
}
