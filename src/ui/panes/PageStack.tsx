import {
  type CSSProperties,
  createContext,
  type ReactNode,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isIos } from '#platform/native.ts'
import { slideClosePage, useEdgeSwipePage } from '../gestures/swipePages.ts'
import {
  dispatchBack,
  PaneActiveContext,
  useBackHandlerWhen,
  useOverlayOpen,
  useSubscreenOpen,
} from '../layers/back.ts'
import { useStore } from '../useStore.ts'
import { animateWideDetail, type DetailView, detailEntry } from './detailMotion.ts'
import { KeepAlivePane } from './KeepAlivePane.tsx'
import type { LeaveQuestion, OpenPages } from './OpenPages.ts'
import styles from './PageStack.module.css'
import type { PaneMotion } from './paneEntry.ts'
import { SplitHandle } from './SplitHome.tsx'
import { useSplitLeftWidth } from './splitWidth.ts'
import { useWideLayout } from './wideLayout.ts'

interface Props<Page> {
  list: ReactNode
  pages: OpenPages<Page>
  /** Draws a page, whose way back is handed in. */
  render: (page: Page, back: () => void) => ReactNode
  /** Whether iOS may swipe the page away; else the swipe is a Back like any other. */
  canSwipe?: (page: Page) => boolean
  /** Stands beside the list while no page is open. Without it pages cover the list, however much room there is. */
  empty?: ReactNode
}

const always = () => true

/**
 * A list with the pages that were opened from it, one over the other. There is room for the deepest, or for the deepest
 * two side by side; the others stay as they were left. It alone answers Back and the swipe: a page that has something
 * to say to that uses `useLeaveQuestion`.
 */
export function PageStack<Page>({ list, pages, render, canSwipe = always, empty }: Props<Page>) {
  const { open } = useStore(pages)
  const wide = useWideLayout() && empty !== undefined
  const split = useSplitLeftWidth()
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const [peeking, setPeeking] = useState(false)
  const [last, setLast] = useState<{ depth: number; motion: PaneMotion }>({ depth: 0, motion: 'none' })
  const depth = open.length
  const top = open.at(-1)
  const isSliding = isIos && !wide

  if (last.depth !== depth) {
    setLast({ depth, motion: wide || isIos ? 'none' : depth > last.depth ? 'push' : 'pop' })
  }
  useOverlayOpen(depth > (wide ? 1 : 0))
  useSubscreenOpen(visible && depth > 0)
  useBackHandlerWhen(top !== undefined, () => {
    if (top !== undefined) pages.leave(top)
    return true
  })
  const selection = top === undefined ? undefined : pages.nameOf(top)
  useDetailMotion(container, { selection, depth, visible: visible && wide, nested: false })

  const sideOf = (level: number): Side => {
    if (level === depth) return wide && depth === 0 ? 'left' : 'right'
    return wide && level === depth - 1 ? 'left' : 'hidden'
  }
  const shared = { motion: last.motion, isSliding: isSliding && visible, onPeek: setPeeking }
  return (
    <div
      ref={container}
      className={`${styles.layers} ${wide ? 'im-split-home' : ''}`}
      data-wide={wide || undefined}
      data-resizing={split.dragging || undefined}
      style={{ '--im-left-w': `${split.width}px` } as CSSProperties}
    >
      <Layer {...shared} side={sideOf(0)} isPeeked={peeking && depth === 1}>
        {() => list}
      </Layer>
      {open.map((page, at) => (
        <Layer
          key={pages.nameOf(page)}
          {...shared}
          name={pages.nameOf(page)}
          side={sideOf(at + 1)}
          isPeeked={peeking && depth === at + 2}
          canSwipe={() => canSwipe(page) && !pages.asksFirst(page)}
          onLeave={(go) => pages.leave(page, go)}
          onClose={() => pages.close(page)}
        >
          {(back) => (
            <AskingContext value={(question) => pages.ask(pages.nameOf(page), question)}>
              {render(page, back)}
            </AskingContext>
          )}
        </Layer>
      ))}
      {wide && depth === 0 && (
        <div className={styles.layer} data-side="right">
          {empty}
        </div>
      )}
      {wide && <SplitHandle split={split} />}
    </div>
  )
}

/** Takes the question of what is open, for whoever wants to leave it; the answer withdraws it. */
export const AskingContext = createContext<(question: LeaveQuestion) => () => void>(() => () => {})

/** While `enabled`, whoever wants to leave the page around the caller gets this question first. */
export function useLeaveQuestion(enabled: boolean, question: LeaveQuestion) {
  const ask = useEffectEvent(useContext(AskingContext))
  const latest = useEffectEvent(question)
  useEffect(() => (enabled ? ask(() => latest()) : undefined), [enabled])
}

/** "right" is the deepest layer, and on a phone the one in sight. */
type Side = 'left' | 'right' | 'hidden'

interface LayerProps {
  side: Side
  motion: PaneMotion
  /** OpenPages slide in and out, as those of iOS do. */
  isSliding: boolean
  /** It shows under the page that is being swiped away. */
  isPeeked: boolean
  onPeek: (on: boolean) => void
  name?: string
  canSwipe?: () => boolean
  onLeave?: (go: () => void) => void
  onClose?: () => void
  children: (back: () => void) => ReactNode
}

function Layer(props: LayerProps) {
  const { side, motion, isSliding, isPeeked, onPeek, name, canSwipe, onLeave, onClose, children } = props
  const element = useRef<HTMLDivElement>(null)
  const isTop = side === 'right' && onClose !== undefined
  const page = useEdgeSwipePage(
    isSliding && isTop,
    {
      el: () => element.current,
      under: () => [element.current?.previousElementSibling as HTMLElement | null],
      canSwipe: () => canSwipe?.() ?? false,
      peek: onPeek,
      close: () => onClose?.(),
    },
    name,
  )
  // What lies over a page closes before it, and may have something to say to that.
  const back = () => {
    if (isTop) onLeave?.(() => (isSliding ? slideClosePage(page) : onClose()))
    else dispatchBack()
  }
  return (
    <div ref={element} className={styles.layer} data-side={side}>
      <KeepAlivePane active={side !== 'hidden' || isPeeked} motion={motion}>
        {children(back)}
      </KeepAlivePane>
    </div>
  )
}

/** The right column moves a little when it shows something else. */
function useDetailMotion(container: { current: HTMLElement | null }, next: DetailView) {
  const last = useRef(next)
  useLayoutEffect(() => {
    const entry = detailEntry(last.current, next)
    last.current = next
    const detail = container.current?.querySelector<HTMLElement>(':scope > [data-side="right"]')
    if (entry && detail) return animateWideDetail(detail, entry === 'backward')
  }, [next.selection, next.depth, next.visible])
}
