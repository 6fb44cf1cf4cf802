import {
  type PointerEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { useTr } from '#i18n/locale.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { monotonicClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { getKeyboardState } from '#ui/keyboard.ts'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import type { Point } from '../desktop/layout/scene.ts'
import styles from './BrowserDirectSurface.module.css'
import type { BrowserFrame } from './browserFrame.ts'
import type { BrowserPage } from './browserInput.ts'
import { FramePoller } from './FramePoller.ts'
import { InputQueue } from './InputQueue.ts'
import { PageFields } from './PageFields.tsx'
import { PagePointers } from './PagePointers.ts'
import type { PictureView } from './pictureView.ts'

/** A video of the page that draws itself. */
interface LivePicture {
  attach(place: HTMLElement | undefined): void
}

interface Props {
  frame: BrowserFrame
  /** Stands in the place of single pictures as soon as `frame` has none. */
  video?: LivePicture | undefined
  page: BrowserPage
  /** Asks for a new picture, which then comes as `frame`. */
  refresh: () => Promise<BrowserFrame | undefined>
  /** Called when the browser has to be given back, because nobody knows what is held down in it. */
  release: () => void
  onBusyChange: (isBusy: boolean) => void
  /** Something that was done may not have arrived: the page has to be looked at. */
  onTrouble: () => void
  /** The page can be touched. */
  enabled: boolean
  /** This browser knows touches at all. */
  supported: boolean
  /** Its fields can be typed into. */
  editable: boolean
  /** The first touch of a finger means something here, so a second finger gets a moment to join it. */
  holdTouchStart?: boolean
  /** No new pictures are asked for. */
  paused: boolean
}

const notices = {
  stale: '画面已更新，请按最新画面重新操作。',
  tooLong: '文字超过 4000 字，没有填入，请分几次粘贴。',
  uncertain: '操作结果未确认，请先查看最新画面，勿重复操作。',
}

const mostScroll = 2000
const linePixels = 16

/** Both as parts of the box, which they may have left. */
const partOf = (box: DOMRect, x: number, y: number) => ({
  x: Math.min(1, Math.max(0, (x - box.left) / box.width)),
  y: Math.min(1, Math.max(0, (y - box.top) / box.height)),
})

/** The page of a browser elsewhere, to be touched, scrolled and typed into. A new one is needed for each page. */
export function BrowserDirectSurface(props: Props) {
  const { frame, video, supported, editable, onBusyChange, onTrouble } = props
  const isShown = useContext(PaneActiveContext)
  const enabled = props.enabled && isShown
  const paused = props.paused || !isShown
  const isLive = video !== undefined && frame.dataUrl === ''
  const tr = useTr()
  const viewport = useRef<HTMLElement>(null)
  const image = useRef<HTMLDivElement>(null)
  const live = useRef<HTMLDivElement>(null)
  const fields = useRef(new Map<string, HTMLInputElement>())
  const [size, setSize] = useState<{ width: number; height: number }>()
  const [view, setView] = useState({ zoom: 1, scrollLeft: 0, scrollTop: 0 })
  const latest = useRef({ ...props, zoom: 1 })
  useLayoutEffect(() => {
    latest.current = { ...props, enabled, zoom: view.zoom }
  })

  const [{ queue, poller, pointers }] = useState(() => {
    const refresh = () => latest.current.refresh()
    const queue = new InputQueue({
      page: {
        send: (input, frameId) => latest.current.page.send(input, frameId),
        wheel: (turn, frameId) => latest.current.page.wheel(turn, frameId),
      },
      refresh,
      release: () => latest.current.release(),
      onFocusMoved: (id) => fields.current.get(id)?.focus({ preventScroll: true }),
      clock: monotonicClock,
    })
    const poller = new FramePoller(refresh, monotonicClock)
    const pointers = new PagePointers({
      add: (input, frameId) => {
        poller.touched()
        queue.add(input, frameId)
      },
      frameId: () => (latest.current.enabled ? latest.current.frame.frameId : undefined),
      place: ({ x, y }) => {
        const window = viewport.current!.getBoundingClientRect()
        return partOf(image.current!.getBoundingClientRect(), x + window.left, y + window.top)
      },
      view: () => ({ ...viewOf(viewport.current!, image.current!), zoom: latest.current.zoom }),
      zoom: setView,
      randomId,
      holdsTouch: () => latest.current.holdTouchStart === true,
      clock: monotonicClock,
    })
    return { queue, poller, pointers }
  })
  const { notice, isHalted, isBusy } = useStore(queue)

  useEffect(() => {
    if (paused || isLive) return
    poller.start()
    return () => poller.stop()
  }, [paused, isLive, poller])

  useLayoutEffect(() => {
    video?.attach(live.current!)
    return () => video?.attach(undefined)
  }, [video])

  const tellTrouble = useEffectEvent(onTrouble)
  useEffect(() => {
    if (notice) tellTrouble()
  }, [notice])

  const tellBusy = useEffectEvent(onBusyChange)
  useEffect(() => tellBusy(isBusy), [isBusy])
  useEffect(() => () => tellBusy(false), [])

  useLayoutEffect(() => {
    if (!enabled) return
    const cancel = () => pointers.cancel()
    const stop = onAppActiveChange((isActive) => !isActive && cancel())
    window.addEventListener('blur', cancel)
    return () => {
      stop()
      window.removeEventListener('blur', cancel)
      cancel()
    }
  }, [enabled, pointers])

  useLayoutEffect(() => {
    const element = viewport.current!
    const measure = () => {
      const { clientWidth: width, clientHeight: height } = element
      const isTyping = getKeyboardState().open
      // A keyboard hides a part of the page; letters stay as large as they were.
      setSize((last) => (isTyping && last?.width === width ? last : { width, height }))
      if (isTyping && element.contains(document.activeElement))
        document.activeElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
    }
    const sizes = new ResizeObserver(measure)
    sizes.observe(element)
    measure()
    return () => sizes.disconnect()
  }, [])

  useLayoutEffect(() => {
    viewport.current!.scrollTo(view.scrollLeft, view.scrollTop)
  }, [view])

  const turnWheel = useEffectEvent((event: WheelEvent) => {
    if (!enabled || isHalted) return
    event.preventDefault()
    if (pointers.isActing) return
    const unit = [1, linePixels, frame.height][event.deltaMode] ?? 1
    const pixels = (delta: number) => Math.min(mostScroll, Math.max(-mostScroll, delta * unit))
    const at = partOf(image.current!.getBoundingClientRect(), event.clientX, event.clientY)
    poller.touched()
    queue.add({ type: 'wheel', ...at, dx: pixels(event.deltaX), dy: pixels(event.deltaY) }, frame.frameId)
  })
  useEffect(() => {
    const element = image.current!
    const turn = (event: WheelEvent) => turnWheel(event)
    element.addEventListener('wheel', turn, { passive: false })
    return () => element.removeEventListener('wheel', turn)
  }, [])

  const pointOf = ({ clientX, clientY }: PointerEvent): Point => {
    const { left, top } = viewport.current!.getBoundingClientRect()
    return { x: clientX - left, y: clientY - top }
  }
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    capturePointer(event)
    pointers.down(event.pointerId, pointOf(event), event.pointerType === 'touch' ? 'touch' : 'mouse')
  }
  const fitted = size && Math.min(size.width, (size.height * frame.width) / frame.height)
  const status = supported ? enabled && notice && notices[notice] : '请升级电脑端与浏览器扩展以启用直接触控。'
  return (
    <div className={styles.surface}>
      {status && (
        <p role="status" className={styles.status}>
          {tr(status)}
        </p>
      )}
      <section ref={viewport} className={styles.viewport}>
        <div
          ref={image}
          className={styles.image}
          style={{
            aspectRatio: `${frame.width} / ${frame.height}`,
            width: fitted ? fitted * view.zoom : `${view.zoom * 100}%`,
          }}
          onPointerDown={press}
          onPointerMove={(event) => pointers.move(event.pointerId, pointOf(event))}
          onPointerUp={(event) => pointers.up(event.pointerId)}
          onPointerCancel={(event) => pointers.lose(event.pointerId)}
          onLostPointerCapture={(event) => pointers.lose(event.pointerId)}
        >
          {!isLive && (
            // biome-ignore lint/plugin: the user's own computer draws it, and the next one must follow without a gap.
            <img src={frame.dataUrl} alt={tr('浏览器实时画面')} draggable={false} />
          )}
          <div
            ref={live}
            className={styles.live}
            role="img"
            aria-label={tr('浏览器实时画面')}
            aria-hidden={!isLive}
          />
          {editable && enabled && !isHalted && (
            <PageFields
              targets={frame.inputTargets}
              fields={fields}
              onEdit={(edit) => {
                poller.touched()
                queue.add(edit)
              }}
            />
          )}
        </div>
      </section>
    </div>
  )
}

function viewOf(viewport: HTMLElement, image: HTMLElement): Omit<PictureView, 'zoom'> {
  const { scrollLeft, scrollTop, clientWidth: width } = viewport
  return { scrollLeft, scrollTop, width, imageWidth: image.offsetWidth, imageLeft: image.offsetLeft }
}
