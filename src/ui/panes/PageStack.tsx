import {
  type CSSProperties,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { isIos } from '#platform/native.ts'
import { slideClosePage, useEdgeSwipePage } from '../gestures/swipePages.ts'
import {
  dispatchBack,
  PaneActiveContext,
  useBackHandlerBelowPages,
  useOverlayOpen,
  useSubscreenOpen,
} from '../layers/back.ts'
import { focusPage } from '../layers/focusReturn.ts'
import { LaterPageContext } from '../layers/laterPages.ts'
import { LeavingContext, useLeavingPlace } from '../layers/leaving.ts'
import { type Close, closeWith } from '../layers/Over.tsx'
import { useStore } from '../useStore.ts'
import { useDetailMotion } from './detailMotion.ts'
import { KeepAlivePane } from './KeepAlivePane.tsx'
import type { OpenPages, Visit } from './OpenPages.ts'
import styles from './PageStack.module.css'
import { PageTitleContext } from './PageTitleContext.ts'
import type { PaneMotion } from './paneEntry.ts'
import { type PushedPage, popDetailPage, pushPage } from './pushMotion.ts'
import { SplitHandle } from './SplitHome.tsx'
import { SplitParallelContext } from './SplitParallelContext.ts'
import { type SplitLeft, useSplitLeftWidth } from './splitWidth.ts'
import { useWideLayout } from './wideLayout.ts'

interface Props<Page> {
  list: ReactNode
  pages: OpenPages<Page>
  /** Draws a page, whose own way back is handed in: it never leaves another one. */
  render: (page: Page, back: Close) => ReactNode
  /** Whether iOS may swipe the page away; else the swipe is a Back like any other. */
  canSwipe?: (page: Page) => boolean
  /**
   * What stands left of the deepest page where there is room for two: always the list, or whatever lies beneath that
   * page. Without it pages cover the list, however much room there is.
   */
  beside?: 'list' | 'beneath'
  /** The page has two columns of its own at the moment, and the list stands aside for them. */
  isAside?: boolean
  /** The width of the left column, where that isn't the one that all lists share. */
  column?: { split: SplitLeft; label: string }
  /** Stands beside the list while no page is open; else the list then has all the room. */
  empty?: ReactNode
  /** The list shows for a while, with the pages kept out of sight. */
  showsList?: boolean
  /** Pages slide in over what they cover, and out again, as those over a conversation do. */
  slides?: boolean
}

const always = () => true

/**
 * A list with the pages that were opened from it, one over the other. The deepest is in sight, and one more where there
 * is room for two; the others stay as they were left. It alone answers Back and the swipe: a page that has something to
 * say to that uses `useLeaveQuestion`.
 */
export function PageStack<Page>(props: Props<Page>) {
  const { list, pages, render, canSwipe = always, beside, column, empty, showsList, slides = false } = props
  const { isAside = false } = props
  const { open } = useStore(pages)
  const hasRoom = useWideLayout() && beside !== undefined
  const isInColumn = useContext(SplitParallelContext)
  const shared = useSplitLeftWidth()
  const split = column?.split ?? shared
  const visible = useContext(PaneActiveContext)
  const container = useRef<HTMLDivElement>(null)
  const leaveTop = useRef(() => {})
  const [peeking, setPeeking] = useState(false)
  const [last, setLast] = useState<{ depth: number; motion: PaneMotion }>({ depth: 0, motion: 'none' })
  const depth = showsList ? 0 : open.length
  const top = depth > 0 ? open.at(-1) : undefined
  const latest = top === undefined ? 0 : pages.visitOf(top).openedAt
  const wide = hasRoom && !isAside && (depth > 0 || empty !== undefined)
  /** A column doesn't slide across the window. */
  const isSliding = isIos && !hasRoom && !isInColumn

  if (last.depth !== depth) {
    const isStill = hasRoom || isSliding || slides
    setLast({ depth, motion: isStill ? 'none' : depth > last.depth ? 'push' : 'pop' })
  }
  const coversTabs = hasRoom ? beside === 'beneath' && depth > 1 : depth > 0
  useOverlayOpen(coversTabs && !isInColumn)
  useSubscreenOpen(visible && depth > 0)
  useBackHandlerBelowPages(top !== undefined, () => {
    leaveTop.current()
    return true
  })
  const selection = top === undefined ? undefined : pages.nameOf(top)
  useDetailMotion({ selection, depth, visible: visible && hasRoom, nested: false }, () =>
    container.current?.querySelector<HTMLElement>(':scope > [data-side="right"]'),
  )

  const left = beside === 'list' ? 0 : Math.max(0, depth - 1)
  const sideOf = (level: number): Side => {
    if (wide && level === left) return 'left'
    return level === depth ? 'right' : 'hidden'
  }
  const common = {
    motion: last.motion,
    isSwiped: isSliding && visible,
    slides: slides && visible,
    onPeek: setPeeking,
    onTop: (leave: () => void) => {
      leaveTop.current = leave
    },
  }
  return (
    <SplitParallelContext value={isInColumn || wide}>
      <div
        ref={container}
        className={`${styles.layers} ${wide ? 'im-split-home' : ''}`}
        data-wide={wide || undefined}
        data-resizing={split.dragging || undefined}
        style={{ '--im-left-w': `${split.width}px` } as CSSProperties}
      >
        <Layer {...common} side={sideOf(0)} laterPage={latest} isPeeked={peeking && depth === 1}>
          {() => list}
        </Layer>
        {open.map((page, at) => {
          const visit = pages.visitOf(page)
          return (
            <Layer
              key={visit.number}
              {...common}
              visit={visit}
              side={sideOf(at + 1)}
              laterPage={page === top ? 0 : latest}
              isPeeked={peeking && depth === at + 2}
              isOnTop={() => pages.isOnTop(visit)}
              canSwipe={() => canSwipe(page) && visit.onBack.all.length === 0}
              onLeave={(go) => pages.leave(visit, go)}
              onClose={() => pages.keep((other) => pages.visitOf(other) !== visit)}
            >
              {(back) => render(page, back)}
            </Layer>
          )
        })}
        {wide && depth === 0 && (
          <div className={styles.layer} data-side="right">
            {empty}
          </div>
        )}
        {wide && <SplitHandle split={split} label={column?.label} />}
      </div>
    </SplitParallelContext>
  )
}

/** "right" is the deepest layer, and on a phone the one in sight. */
type Side = 'left' | 'right' | 'hidden'

interface LayerProps {
  side: Side
  /** When the page on top was opened, unless that is this one. */
  laterPage: number
  motion: PaneMotion
  /** It follows the finger, slides in and slides out, as pages of iOS do. */
  isSwiped: boolean
  slides: boolean
  /** It shows under the page that moves. */
  isPeeked: boolean
  onPeek: (on: boolean) => void
  /** Gets the way back from the page on top. */
  onTop: (leave: () => void) => void
  /** Of the page that it holds, which the list isn't. */
  visit?: Visit
  isOnTop?: () => boolean
  canSwipe?: () => boolean
  onLeave?: (go: () => void) => void
  onClose?: () => void
  children: (back: Close) => ReactNode
}

function Layer(props: LayerProps) {
  const { side, laterPage, motion, isSwiped, slides, isPeeked, onPeek, onTop, visit, children } = props
  const { isOnTop, canSwipe, onLeave, onClose } = props
  const element = useRef<HTMLDivElement>(null)
  const pushed = useRef<PushedPage>(undefined)
  const isTop = side === 'right' && visit !== undefined
  const ownTitle = useId()
  const titleAround = useContext(PageTitleContext)
  const titleId = visit ? ownTitle : titleAround
  const visible = useContext(PaneActiveContext)
  const latest = Math.max(useContext(LaterPageContext), laterPage)
  const page = useEdgeSwipePage(
    isSwiped && isTop,
    {
      el: () => element.current,
      under: () => [element.current?.previousElementSibling as HTMLElement | null],
      canSwipe: () => canSwipe?.() ?? false,
      peek: onPeek,
      close: () => onClose?.(),
    },
    visit?.number,
  )
  useLayoutEffect(() => {
    if (visit) return focusPage(element.current!, isTop && visible)
  }, [])
  useLayoutEffect(() => {
    if (!isTop || !slides || isSwiped) return
    onPeek(true)
    const motion = pushPage(element.current!, () => onPeek(false))
    pushed.current = motion
    return () => {
      motion.stop()
      onPeek(false)
    }
  }, [])

  const isInSight = side !== 'hidden' || isPeeked
  const close = () => {
    if (isSwiped) return slideClosePage(page)
    onPeek(pushed.current !== undefined)
    popDetailPage(pushed.current, () => {
      onClose?.()
      onPeek(false)
    })
  }
  const leave = () => onLeave?.(close)
  useLayoutEffect(() => {
    if (isTop) onTop(leave)
  })
  const back = closeWith(() => {
    if (visit?.questions.isOver) return
    if (isOnTop?.()) return leave()
    // A press in the left of two columns closes what lies over it first, which may have something to say to that.
    if (isInSight && isPress()) return void dispatchBack()
    onClose?.()
  })
  return (
    <div
      ref={element}
      className={styles.layer}
      data-side={side}
      data-away={!isInSight || undefined}
      {...(visit && { role: 'group', tabIndex: -1, 'aria-labelledby': titleId })}
    >
      <KeepAlivePane active={isInSight} motion={motion}>
        <PageTitleContext value={titleId}>
          <LaterPageContext value={latest}>
            {visit ? <LeavingPage visit={visit}>{children(back)}</LeavingPage> : children(back)}
          </LaterPageContext>
        </PageTitleContext>
      </KeepAlivePane>
    </div>
  )
}

/** An answer that comes late isn't given within an event. */
const isPress = () => window.event instanceof MouseEvent

function LeavingPage({ visit, children }: { visit: Visit; children: ReactNode }) {
  return (
    <LeavingContext value={useLeavingPlace(visit.questions, visit.onBack.add)}>{children}</LeavingContext>
  )
}
