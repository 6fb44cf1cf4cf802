/*
 * Lays a status over the part of the screen above the composer while a press lasts. That part is
 * measured from the bar, the visible viewport and the conversation around it, and measured again
 * when one of the watched sizes changes. The view then decides the bars, the clock, the countdown
 * and the hint, while the place of the press decides how high the cancel mark sits. It is drawn
 * into the body through a portal.
 */
import { type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react'
import { createPortal } from 'react-dom'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { formatClock } from '#shared/text/clockText.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { type HoldView, holdCancelSlidePx } from './HoldToTalk.ts'
import styles from './TalkOverlay.module.css'

const countdownMs = 10_000
/** From the top of the cancel mark to the end of the hint below it. */
const markAndHintPx = 100
const markRisePx = 76
const topMarginPx = 12

interface Props {
  bar: RefObject<HTMLElement | null>
  view: HoldView
  maxMs: number
}

/** What is seen above the composer while somebody talks: the sound, the time, and where to let go of it. */
export function TalkOverlay({ bar, view, maxMs }: Props) {
  const tr = useTr()
  const area = useTalkArea(bar)
  // The first render has no area yet; the layout effect sets it before the browser paints.
  if (!area) return null
  const { phase, inCancelZone, elapsed, levels, pressY } = view
  const remaining = maxMs - elapsed
  // A finger that came down at 700 gets its mark at 700 - 80 - 76 = 544. One at 150 would get -6,
  // so the margin of 12 holds.
  const markTop = Math.max(topMarginPx, pressY - holdCancelSlidePx - markRisePx)
  // What is left under the hint: with an area that ends at 720 and a mark at 544 it is 720 - 544 -
  // 100 = 76. It becomes the bottom padding, which is at least 20.
  const belowMark = area.top + area.height - markTop - markAndHintPx
  return createPortal(
    <div
      className={styles.overlay}
      style={{ ...area, paddingBottom: Math.max(20, belowMark) }}
      data-cancel={inCancelZone || undefined}
      role="status"
    >
      <div className={styles.card} aria-hidden="true">
        <span className={styles.levels}>
          {levels.map((level, bar) => (
            <i
              // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
              key={bar}
              style={{ '--level': Math.max(0.1, level / 255) } as CSSProperties}
            />
          ))}
        </span>
        <span className={styles.clock}>{formatClock(phase === 'holding' ? elapsed : 0)}</span>
      </div>
      {phase === 'holding' && remaining <= countdownMs && (
        // Each second of it would be said into the recording.
        <p ref={tellNews} aria-live="off" className={styles.countdown}>
          {fillPlaceholders(tr('{n} 秒后自动发送'), { n: Math.max(0, Math.ceil(remaining / 1000)) })}
        </p>
      )}
      <span className={styles.mark}>
        <Icon name="close" size={26} full />
      </span>
      <p className={styles.hint}>{tr(inCancelZone ? '松开手指,取消发送' : '手指上滑,取消发送')}</p>
    </div>,
    document.body,
  )
}

interface Area {
  left: number
  top: number
  width: number
  height: number
}

/** The part of the screen above the composer, beside a list only that of its conversation. */
function useTalkArea(bar: RefObject<HTMLElement | null>) {
  const [area, setArea] = useState<Area>()
  useLayoutEffect(() => {
    // Null outside of both kinds of conversation; then the viewport alone sets the bounds.
    const chat = bar.current!.closest('.agent-chat, .im-thread-page')
    const measure = () => setArea(areaAbove(bar.current!, chat))
    // One signal takes all three listeners away at once.
    const ended = new AbortController()
    const { signal } = ended
    const { visualViewport } = window
    window.addEventListener('resize', measure, { signal })
    visualViewport?.addEventListener('resize', measure, { signal })
    visualViewport?.addEventListener('scroll', measure, { signal })
    // The conversation can change its size while the window keeps its own.
    const sizes = new ResizeObserver(measure)
    if (chat) sizes.observe(chat)
    measure()
    return () => {
      ended.abort()
      sizes.disconnect()
    }
  }, [bar])
  return area
}

function areaAbove(bar: HTMLElement, chat: Element | null): Area {
  const viewport = window.visualViewport
  // The visual viewport may be shifted and smaller than the page, as with zoom; without one the
  // window counts from 0.
  const [left, top] = [viewport?.offsetLeft ?? 0, viewport?.offsetTop ?? 0]
  const right = left + (viewport?.width ?? window.innerWidth)
  const composerTop = (bar.closest('.composer-card') ?? bar).getBoundingClientRect().top
  const box = chat?.getBoundingClientRect()
  // A box without width or height can't bound anything, so the viewport takes its place.
  const within = box?.width && box.height ? box : { left, top, right }
  // The area is where both overlap: a viewport from 0 to 400 and a conversation from 120 to 320
  // give left 120 and width 200.
  const area = { left: Math.max(left, within.left), top: Math.max(top, within.top) }
  return {
    ...area,
    width: Math.min(right, within.right) - area.left,
    height: Math.max(0, composerTop - area.top),
  }
}
