import {
  type ReactNode,
  type RefObject,
  useContext,
  useDeferredValue,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
} from 'react'
import { PaneActiveContext } from '../layers/back.ts'
import { PaneShown } from '../layers/PaneShown.tsx'
import { useDialog } from '../layers/useDialog.ts'
import { useStore } from '../useStore.ts'
import type { Floor } from './Floor.ts'
import { MiniAppFloorGestureContext } from './floorContext.ts'
import styles from './MiniAppFloors.module.css'
import { PullReadyGrid } from './PullReadyGrid.tsx'
import { watchDrags } from './watchDrags.ts'

interface Props {
  floor: Floor
  /** What the open floor is called. */
  label: string
  /** It shows a page of the app's own, to which the system's bars suit as they are. */
  isCentre: boolean
  /** A finger may push it up again. */
  canDrag: boolean
  onBack: () => void
  /** It was open and is gone. */
  onClosed: () => void
  /** Lies on the floor as long as some of that is in sight. */
  content: ReactNode
  /** The app's pages. */
  children: ReactNode
}

/** The app's pages, and the floor above them. */
export function MiniAppFloors({
  floor,
  label,
  isCentre,
  canDrag,
  onBack,
  onClosed,
  content,
  children,
}: Props) {
  const viewport = useRef<HTMLDivElement>(null)
  const page = useRef<HTMLDivElement>(null)
  const veil = useRef<HTMLDivElement>(null)
  const layer = useRef<HTMLDivElement>(null)
  const cells = useRef<HTMLDivElement>(null)
  const { covers, open, visible } = useStore(floor)
  const isPageActive = useContext(PaneActiveContext)
  // The page follows the finger first, and the floor is furnished meanwhile.
  const isFurnished = useDeferredValue(visible)
  const isPageHidden = useDeferredValue(covers)

  useLayoutEffect(
    () =>
      floor.attach({
        viewport: viewport.current!,
        page: page.current!,
        veil: veil.current!,
        layer: layer.current!,
        cells: cells.current!,
      }),
    [floor],
  )
  useMiniAppFloorGesture(floor, viewport, layer, visible && canDrag)
  const closed = useEffectEvent(onClosed)
  useEffect(() => {
    if (open) return () => closed()
  }, [open])

  return (
    <MiniAppFloorGestureContext value={floor}>
      <div ref={viewport} className={`miniapp-floors ${styles.floors}`} data-active={visible || undefined}>
        <div ref={page} className={styles.page} inert={open}>
          <PaneShown value={isPageActive && !isPageHidden}>{children}</PaneShown>
          <div ref={veil} className={styles.veil} />
        </div>
        <div
          ref={layer}
          className={styles.layer}
          data-center={isCentre || undefined}
          data-settled={covers || undefined}
          hidden={!visible}
          inert={!open}
          {...(open && { role: 'dialog', 'aria-modal': true, 'aria-label': label, tabIndex: -1 })}
        >
          {open && <OpenFloor layer={layer} onBack={onBack} />}
          <PaneShown value={isPageActive && open}>{visible && (open || isFurnished) && content}</PaneShown>
          <PullReadyGrid ref={cells} />
        </div>
        <div className={styles.shield} />
      </div>
    </MiniAppFloorGestureContext>
  )
}

/** Stands before the floor's content, which answers Back first. */
function OpenFloor({ layer, onBack }: { layer: RefObject<HTMLElement | null>; onBack: () => void }) {
  useDialog(layer, onBack, { kind: 'floor' })
  return null
}

/** Lets a finger push the open floor up, and catch it on its way. */
function useMiniAppFloorGesture(
  floor: Floor,
  viewport: RefObject<HTMLElement | null>,
  layer: RefObject<HTMLElement | null>,
  enabled: boolean,
) {
  useEffect(() => {
    if (enabled) return watchDrags(viewport.current!, layer.current!, floor)
  }, [enabled, floor, layer, viewport])
}
