import {
  createContext,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { Listeners } from '#shared/Listeners.ts'
import { isComposingKey } from '../composingKey.ts'
import { PaneSightContext } from './paneSight.ts'

/** Answers true when it took the Back request. */
type BackHandler = () => boolean

interface Answer {
  handler: BackHandler
  /** Its turn among those that may have others inside them, which are drawn later. */
  turn?: number
}

const stack: Answer[] = []
let turns = 0
const nextTurn = () => ++turns

function put(answer: Answer) {
  const { turn = Number.POSITIVE_INFINITY } = answer
  const inside = stack.findIndex((other) => other.turn !== undefined && other.turn > turn)
  stack.splice(inside < 0 ? stack.length : inside, 0, answer)
  return () => {
    const at = stack.indexOf(answer)
    if (at >= 0) stack.splice(at, 1)
  }
}

/** Puts a handler on top of the app's stack; the answer takes it off again. */
export const pushBackHandler = (handler: BackHandler) => put({ handler })

/** Asks the handlers, newest first, until one takes the request; false when none does. */
export const dispatchBack = () => [...stack].reverse().some(({ handler }) => handler())

/** Whether the pane around a component is the one on screen. */
export const PaneActiveContext = createContext(true)

/** Answers Back from mount to unmount, while the pane around it is shown. */
export function useBackHandler(handler: BackHandler) {
  useBackHandlerWhen(true, handler)
}

/** Answers Back while `enabled`; each time that turns true the handler comes to lie on top. */
export function useBackHandlerWhen(enabled: boolean, handler: BackHandler) {
  const sight = useContext(PaneSightContext)
  const answer = useEffectEvent(() => sight.snapshot().isShown && handler())
  const takeOff = useRef(() => {})
  useEffect(() => {
    if (enabled) takeOff.current = pushBackHandler(() => answer())
  }, [enabled])
  // The next Back may come before an effect has gone that runs after the drawing.
  useLayoutEffect(() => () => takeOff.current(), [enabled])
}

/** Answers Back for pages and dialogs: whatever is open inside them, even from their first moment, comes first. */
export function useBackHandlerBelowPages(enabled: boolean, handler: BackHandler) {
  const sight = useContext(PaneSightContext)
  const answer = useEffectEvent(() => sight.snapshot().isShown && handler())
  // The effects of what is inside run first, but it is drawn last.
  const [drawn, setDrawn] = useState(() => ({ enabled, turn: nextTurn() }))
  if (drawn.enabled !== enabled) setDrawn({ enabled, turn: nextTurn() })
  useLayoutEffect(() => (enabled ? put({ handler: () => answer(), turn: drawn.turn }) : undefined), [enabled])
}

/** While `enabled`, Escape means Back, unless something else takes the key. */
export function useEscapeAsBack(enabled: boolean) {
  const isShown = useContext(PaneActiveContext) && enabled
  // Each caller needs a listener of its own: one and the same would be there once, and go with whoever leaves first.
  const back = useEffectEvent(dispatchBack)
  useEffect(() => {
    if (!isShown) return
    const pressed = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || isComposingKey(event) || event.defaultPrevented) return
      if (back()) event.preventDefault()
    }
    document.addEventListener('keydown', pressed)
    return () => document.removeEventListener('keydown', pressed)
  }, [isShown])
}

/** How many screens of one kind are open; listeners hear only of the first and the last. */
class OpenCount {
  #count = 0
  readonly #listeners = new Listeners()

  any = () => this.#count > 0

  subscribe = this.#listeners.add

  open() {
    this.#change(1)
    return () => this.#change(-1)
  }

  #change(step: number) {
    const before = this.any()
    this.#count += step
    if (this.any() !== before) this.#listeners.tell()
  }
}

const subscreens = new OpenCount()
const overlays = new OpenCount()

/** Counts the caller as a nested screen while `open`. */
export function useSubscreenOpen(open: boolean) {
  useLayoutEffect(() => (open ? subscreens.open() : undefined), [open])
}

export const useAnySubscreenOpen = () => useSyncExternalStore(subscreens.subscribe, subscreens.any)

/** Counts the caller as an open overlay while `active` and its pane is shown. */
export function useOverlayOpen(active = true) {
  const open = useContext(PaneActiveContext) && active
  useLayoutEffect(() => (open ? overlays.open() : undefined), [open])
}

export const useAnyOverlayOpen = () => useSyncExternalStore(overlays.subscribe, overlays.any)
