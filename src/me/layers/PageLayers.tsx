import { type CSSProperties, type ReactNode, useContext, useLayoutEffect, useRef, useState } from 'react'
import { isIos } from '#platform/native.ts'
import { slideClosePage, useEdgeSwipePage } from '#ui/gestures/swipePages.ts'
import {
  dispatchBack,
  PaneActiveContext,
  useBackHandlerWhen,
  useOverlayOpen,
  useSubscreenOpen,
} from '#ui/layers/back.ts'
import { animateWideDetail, type DetailView, detailEntry } from '#ui/panes/detailMotion.ts'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import type { PaneMotion } from '#ui/panes/paneEntry.ts'
import { SplitHandle } from '#ui/panes/SplitHome.tsx'
import { useSplitLeftWidth } from '#ui/panes/splitWidth.ts'
import { useWideLayout } from '#ui/panes/wideLayout.ts'
import styles from './PageLayers.module.css'
import type { PagePath } from './pagePath.ts'

interface Props<Page extends string> {
  list: ReactNode
  path: PagePath<Page>
  /** Draws a page, whose way back is handed in. */
  render: (page: Page, back: () => void) => ReactNode
  onClose: (page: Page) => void
  /** Whether iOS may swipe the page away; else the swipe is a Back like any other. */
  canSwipe: (page: Page) => boolean
  /** Stands beside the list while no page is open. */
  empty: ReactNode
}

/**
 * A list with the pages that were opened from it, one over the other. There is room for the deepest, or for the deepest
 * two side by side; the others stay as they were left.
 */
export function PageLayers<Page extends string>(props: Props<Page>) {
  const { list, path, render, onClose, canSwipe, empty } = props
  const wide = useWideLayout()
  const split = useSplitLeftWidth()
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const [peeking, setPeeking] = useState(false)
  const [last, setLast] = useState<{ depth: number; motion: PaneMotion }>({ depth: 0, motion: 'none' })
  const depth = path.length
  const top = path.at(-1)
  const isSliding = isIos && !wide

  if (last.depth !== depth) {
    setLast({ depth, motion: wide || isIos ? 'none' : depth > last.depth ? 'push' : 'pop' })
  }
  useOverlayOpen(depth > (wide ? 1 : 0))
  useSubscreenOpen(visible && depth > 0)
  useBackHandlerWhen(top !== undefined, () => {
    if (top !== undefined) onClose(top)
    return true
  })
  useDetailMotion(container, { selection: top, depth, visible: visible && wide, nested: false })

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
      {path.map((page, at) => (
        <Layer
          key={page}
          {...shared}
          name={page}
          side={sideOf(at + 1)}
          isPeeked={peeking && depth === at + 2}
          canSwipe={canSwipe(page)}
          onClose={() => onClose(page)}
        >
          {(back) => render(page, back)}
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

/** "right" is the deepest layer, and on a phone the one in sight. */
type Side = 'left' | 'right' | 'hidden'

interface LayerProps {
  side: Side
  motion: PaneMotion
  /** Pages slide in and out, as those of iOS do. */
  isSliding: boolean
  /** It shows under the page that is being swiped away. */
  isPeeked: boolean
  onPeek: (on: boolean) => void
  name?: string
  canSwipe?: boolean
  onClose?: () => void
  children: (back: () => void) => ReactNode
}

function Layer(props: LayerProps) {
  const { side, motion, isSliding, isPeeked, onPeek, name, canSwipe = false, onClose, children } = props
  const element = useRef<HTMLDivElement>(null)
  const isTop = side === 'right' && onClose !== undefined
  const page = useEdgeSwipePage(
    isSliding && isTop,
    {
      el: () => element.current,
      under: () => [element.current?.previousElementSibling as HTMLElement | null],
      canSwipe: () => canSwipe,
      peek: onPeek,
      close: () => onClose?.(),
    },
    name,
  )
  // What lies over a page closes before it, and may have something to say to that.
  const back = () => {
    if (!isTop) dispatchBack()
    else if (isSliding) slideClosePage(page)
    else onClose()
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
