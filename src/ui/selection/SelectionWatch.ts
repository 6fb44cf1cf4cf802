import { isAndroid, isNativeApp } from '#platform/native.ts'
import { listen } from '#shared/events.ts'
import { Store } from '#shared/Store.ts'
import { isEditableElement } from '../editable.ts'
import { isDisplayed } from '../layers/isDisplayed.ts'
import { type BarPlace, barWidth, placeToolbar } from './placement.ts'
import {
  elementOfNode,
  pointInSelection,
  type QuoteSelection,
  quoteBodyOf,
  quoteSelectionIn,
} from './quotable.ts'
import { selectWordAt } from './wordRanges.ts'

interface View {
  /** The selection that has buttons beside it. */
  selected?: QuoteSelection
  place?: BarPlace
}

interface Press {
  id: number
  x: number
  y: number
}

/** Where somebody holds a finger on a text, until the word there is selected. */
interface TextPress extends Press {
  body: HTMLElement
  timer: ReturnType<typeof setTimeout>
}

/** A tap beside the text, which ends the selection unless it changes it. */
interface TapBeside extends Press {
  ends: string
}

const followMs = 120
/** So long a selection may be gone and come back, as while the list is drawn anew. */
const patienceMs = 800
const settledMs = 150
const pressMs = 480
const slop = 8

const strayed = ({ x, y }: Press, { clientX, clientY }: PointerEvent) =>
  Math.hypot(clientX - x, clientY - y) > slop

/** Where a selection begins and ends, to tell whether a tap has changed it. */
function endsOf({ range }: QuoteSelection) {
  const { endOffset, startOffset } = range
  return `${startOffset} ${endOffset} ${range}`
}

/** What is selected, with the elements around it: cells without their table run together where they are pasted. */
function contentsOf({ body, range }: QuoteSelection) {
  let contents: Node = range.cloneContents()
  let around = elementOfNode(range.commonAncestorContainer)
  while (around && around !== body) {
    const copy = around.cloneNode()
    copy.appendChild(contents)
    contents = copy
    around = around.parentElement
  }
  return contents
}

/** Tells the iOS shell that the app has buttons of its own for the selection. */
function claimEditMenu() {
  const { webkit } = window as {
    webkit?: { messageHandlers?: Record<string, { postMessage: (value: unknown) => void } | undefined> }
  }
  webkit?.messageHandlers?.tovraMessageEditMenu?.postMessage(true)
}

/** Follows what the user selects in the messages of a thread, and where that stands. */
export class SelectionWatch extends Store<View> {
  #follow: ReturnType<typeof setTimeout> | undefined
  #settle: ReturnType<typeof setTimeout> | undefined
  #frame = 0
  #seenAt = Number.NEGATIVE_INFINITY
  #press: TextPress | undefined
  #tap: TapBeside | undefined

  constructor(
    private readonly thread: HTMLElement,
    private readonly hasResults: boolean,
    private readonly bar: () => Element | null,
  ) {
    super({})
  }

  current = () => quoteSelectionIn(this.thread)

  hide = () => this.change({ selected: undefined, place: undefined })

  clear = () => {
    document.getSelection()?.removeAllRanges()
    this.hide()
  }

  /** Puts the buttons where the selection is now; false when they have no place. */
  measure = (): boolean => {
    const selected = document.visibilityState === 'visible' ? this.current() : undefined
    if (!selected) {
      this.hide()
      return false
    }
    this.#seenAt = performance.now()
    this.#followSoon()
    const box = selected.range.getBoundingClientRect()
    const rect = box.width || box.height ? box : selected.body.getBoundingClientRect()
    const place = placeToolbar(rect, this.#room(), barWidth(this.hasResults))
    if (!place) {
      this.hide()
      return false
    }
    const { place: last, selected: shown } = this.snapshot()
    const isSameText = shown?.body === selected.body && shown.text === selected.text
    const isSamePlace = last?.x === place.x && last.y === place.y
    if (!isSameText || !isSamePlace) this.change({ selected, place })
    return true
  }

  #room() {
    const { height = window.innerHeight, offsetTop = 0 } = window.visualViewport ?? {}
    return {
      thread: this.thread.getBoundingClientRect(),
      view: { top: offsetTop, bottom: offsetTop + height },
      width: window.innerWidth,
    }
  }

  /** Lists scroll and keyboards rise without telling where the text goes. */
  #followSoon() {
    this.#follow ??= setTimeout(() => {
      this.#follow = undefined
      if (this.measure()) return
      const isRecent = performance.now() - this.#seenAt < patienceMs
      if (isRecent && document.visibilityState === 'visible') this.#followSoon()
    }, followMs)
  }

  #measureAndClaim = () => {
    if (this.measure()) claimEditMenu()
  }

  /** The system may still move the selection after the finger has gone. */
  #whenSettled = () => {
    cancelAnimationFrame(this.#frame)
    clearTimeout(this.#settle)
    this.#frame = requestAnimationFrame(() => void this.measure())
    this.#settle = setTimeout(this.#measureAndClaim, settledMs)
  }

  #dropPress = () => {
    clearTimeout(this.#press?.timer)
    this.#press = undefined
  }

  #pointerDown = (event: PointerEvent) => {
    this.#dropPress()
    this.#tap = undefined
    const { button, clientX: x, clientY: y, isPrimary, pointerId: id, pointerType, target } = event
    if (target instanceof Node && this.bar()?.contains(target)) return
    this.measure()
    if (!isPrimary || button !== 0) return
    const body = quoteBodyOf(target as Element)
    const selected = this.current()
    if (!body && selected) this.#tap = { id, x, y, ends: endsOf(selected) }
    // In chats a long press opens the actions of the message.
    if (!body || pointerType !== 'touch' || body.dataset.quoteBody === 'im' || !this.thread.contains(body))
      return
    const select = () => {
      if (!isAndroid && !pointInSelection(this.current(), body, x, y)) selectWordAt(body, x, y)
      this.measure()
    }
    this.#press = { id, x, y, body, timer: setTimeout(select, pressMs) }
  }

  #pointerMove = (event: PointerEvent) => {
    if (this.#tap && strayed(this.#tap, event)) this.#tap = undefined
    if (this.#press?.id === event.pointerId && strayed(this.#press, event)) this.#dropPress()
  }

  #pointerEnd = (event: Event) => {
    const tap = this.#tap
    if (
      event instanceof PointerEvent &&
      event.type === 'pointerup' &&
      tap?.id === event.pointerId &&
      !isAndroid
    ) {
      const selected = this.current()
      if (selected && endsOf(selected) === tap.ends && !strayed(tap, event)) this.clear()
    }
    this.#tap = undefined
    this.#dropPress()
    this.#whenSettled()
  }

  #contextMenu = (event: MouseEvent) => {
    const body = quoteBodyOf(event.target)
    // A message that has its own menu for the finger keeps it.
    if (body?.hasAttribute('data-im-touch-menu')) return
    const { clientX: x, clientY: y } = event
    const press = this.#press?.body === body ? this.#press : undefined
    if (press && !isAndroid && !pointInSelection(this.current(), press.body, press.x, press.y))
      selectWordAt(press.body, press.x, press.y)
    if (!body || !pointInSelection(this.current(), body, x, y)) return void this.measure()
    const isTouch = (event as PointerEvent).pointerType === 'touch'
    if (!isTouch && !(isNativeApp && press)) event.preventDefault()
    event.stopPropagation()
    this.measure()
  }

  #editMenu = (_: undefined, event: Event) => {
    const focused = document.activeElement
    if (!isDisplayed(this.thread) || isEditableElement(focused) || focused instanceof HTMLIFrameElement)
      return
    if (this.measure()) event.preventDefault()
  }

  /** The phone's own menu and the keyboard copy what is drawn, which is no more than the host of an address. */
  #copy = (event: ClipboardEvent) => {
    const selected = this.current()
    if (!selected || selected.text === String(document.getSelection())) return
    event.preventDefault()
    const copied = document.createElement('div')
    copied.append(contentsOf(selected))
    for (const link of copied.querySelectorAll<HTMLElement>('a[data-written]'))
      link.textContent = link.dataset.written!
    event.clipboardData!.setData('text/plain', selected.text)
    event.clipboardData!.setData('text/html', copied.innerHTML)
  }

  protected override whileHeard() {
    const ended = new AbortController()
    const { signal } = ended
    const ahead = { capture: true, signal }
    const { visualViewport } = window
    document.addEventListener('selectionchange', this.#measureAndClaim, { signal })
    document.addEventListener('visibilitychange', this.#whenSettled, { signal })
    document.addEventListener('pointerdown', this.#pointerDown, ahead)
    document.addEventListener('pointermove', this.#pointerMove, ahead)
    for (const end of ['pointerup', 'pointercancel', 'touchend', 'touchcancel'] as const) {
      document.addEventListener(end, this.#pointerEnd, ahead)
    }
    document.addEventListener('copy', this.#copy, { signal })
    document.addEventListener('contextmenu', this.#contextMenu, ahead)
    document.addEventListener('scroll', this.#dropPress, ahead)
    window.addEventListener('scroll', this.measure, ahead)
    window.addEventListener('resize', this.measure, { signal })
    visualViewport?.addEventListener('resize', this.measure, { signal })
    visualViewport?.addEventListener('scroll', this.#whenSettled, { signal })
    const unlisten = listen('tovra:message-edit-menu', this.#editMenu)
    return () => {
      ended.abort()
      unlisten()
      this.#dropPress()
      clearTimeout(this.#follow)
      clearTimeout(this.#settle)
      this.#follow = undefined
      cancelAnimationFrame(this.#frame)
    }
  }
}
