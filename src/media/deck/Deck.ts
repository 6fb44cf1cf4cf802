/*
 * Turns pointer events into leafing through a pile of cards. They come in as press, move and then
 * release or cancel; a drag that goes sideways far enough is armed, poses the card elements
 * directly, and ends in a step onward, a step back or a return. The store holds only which card is
 * on top and which are on their way, while the poses live in the elements' styles. Each animation
 * ends in finish, which clears those styles, and a new press calls it first.
 */
import type { Clock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { swipeVelocity } from '../viewer/gestures/swipe.ts'
import {
  type Pose,
  stackBackPose,
  stackDepthPose,
  stackDragPose,
  stackExitPose,
  stackSwipeStep,
  stackTransform,
  wrapIndex,
} from './poses.ts'

const easing = 'cubic-bezier(0.2, 0.7, 0.2, 1)'
const moving = (ms: number) => `transform ${ms}ms ${easing}`
/**
 * In px: with dx 5 and dy 4 the finger still counts as resting, with dx 6 it moves.
 */
const stillDistance = 6
/**
 * The drag in px at which the cards below reach full progress: 60 gives 0.5, and 200 still gives
 * 1.
 */
const wholeWay = 120
const usualWidth = 220

interface View {
  /** The card that lies on top. */
  top: number
  /** One on its way to the back, and one on its way to the top. */
  leaving: number | undefined
  entering: number | undefined
}

interface Drag {
  pointer: number
  x: number
  y: number
  /**
   * Where and when the last move was, for the speed of the next one; x and y stay where the finger
   * went down.
   */
  lastX: number
  at: number
  velocity: number
  armed: boolean
}

type Finger = Pick<PointerEvent, 'pointerId' | 'clientX' | 'clientY' | 'timeStamp'>

/** A small pile of pictures that a finger leafs through. Cards move by their styles, without being drawn anew. */
export class Deck extends Store<View> {
  #count = 0
  /** 1, or -1 for a deck that fans to the other side. */
  #side = 1
  readonly #cards = new Map<number, HTMLElement>()
  #drag: Drag | undefined
  /**
   * Outlives the release, so that the click after a swipe doesn't open anything; the next press
   * clears it.
   */
  #dragged = false
  #animating = false
  /**
   * Cancels for clock timers and for a requested frame alike. Those that have already fired stay
   * listed until finish empties this.
   */
  #timers: (() => void)[] = []

  constructor(private readonly clock: Clock) {
    super({ top: 0, leaving: undefined, entering: undefined })
  }

  /** Serves as the `ref` of a card. */
  card = (index: number) => (element: HTMLElement | null) => {
    if (!element) return
    this.#cards.set(index, element)
    return () => {
      this.#cards.delete(index)
    }
  }

  /** The indices to draw, the top one first. */
  shown({ top, leaving }: View, count: number) {
    const upper = Array.from({ length: Math.min(3, count) }, (_, depth) => wrapIndex(top + depth, count))
    // A leaving card that is no longer among the upper ones is drawn last. It is left out when the
    // count has shrunk to its index or below.
    return leaving === undefined || leaving >= count || upper.includes(leaving) ? upper : [...upper, leaving]
  }

  /** Whether a click now means the deck, and not the end of a swipe. */
  get opens() {
    return !this.#animating && !this.#dragged
  }

  press({ pointerId, clientX, clientY, timeStamp }: Finger, count: number, mine: boolean) {
    this.finish()
    this.#count = count
    this.#side = mine ? -1 : 1
    this.#dragged = false
    this.#drag = {
      pointer: pointerId,
      x: clientX,
      y: clientY,
      lastX: clientX,
      at: timeStamp,
      velocity: 0,
      armed: false,
    }
  }

  /** Tells once that the finger has begun to leaf. A finger that moves, wherever to, `leaves` its place. */
  move({ pointerId, clientX, clientY, timeStamp }: Finger, leaves: () => void) {
    const drag = this.#drag
    if (drag?.pointer !== pointerId) return false
    const dx = clientX - drag.x
    const dy = clientY - drag.y
    const begins = !drag.armed
    if (begins) {
      if (Math.abs(dx) < stillDistance && Math.abs(dy) < stillDistance) return false
      leaves()
      // A mostly upright movement, or a deck with fewer than two cards, ends the drag here, so
      // later moves and the release of this finger are ignored.
      if (Math.abs(dy) > Math.abs(dx) || this.#count < 2) {
        this.#drag = undefined
        return false
      }
      drag.armed = this.#dragged = true
    }
    // Needs the previous position and time, so it comes before they are overwritten.
    drag.velocity = swipeVelocity(drag.velocity, clientX - drag.lastX, timeStamp - drag.at)
    drag.lastX = clientX
    drag.at = timeStamp
    this.#follow(dx)
    return begins
  }

  release({ pointerId, clientX }: Finger) {
    const drag = this.#drag
    if (drag?.pointer !== pointerId) return
    this.#drag = undefined
    if (!drag.armed) return
    const step = stackSwipeStep(clientX - drag.x, drag.velocity, this.#count)
    if (step === 1) this.#next()
    else if (step === -1) this.#previous()
    else this.#return()
  }

  cancel({ pointerId }: Finger) {
    const drag = this.#drag
    if (drag?.pointer !== pointerId) return
    this.#drag = undefined
    if (drag.armed) this.#return()
  }

  /** Whatever moves is at its end at once. */
  finish() {
    // Pending steps go first, as a late one would write a pose onto cards that have just been
    // cleared.
    for (const cancel of this.#timers) cancel()
    this.#timers = []
    this.#animating = false
    for (const { style } of this.#cards.values()) style.transition = style.transform = style.opacity = ''
    this.change({ leaving: undefined, entering: undefined })
  }

  /**
   * Only stops what is pending; unlike finish it touches neither the styles nor the store.
   */
  close = () => {
    for (const cancel of this.#timers) cancel()
  }

  /**
   * Counts from the store's current top, so the same depth means another card once top has
   * changed.
   */
  #at = (depth: number) => this.#cards.get(wrapIndex(this.snapshot().top + depth, this.#count))
  #after = (ms: number, action: () => void) => this.#timers.push(this.clock.after(ms, action))
  /**
   * A missing card and one without layout, whose offsetWidth is 0, both get the usual width.
   */
  #width = () => this.#at(0)?.offsetWidth || usualWidth

  #pose(card: HTMLElement | undefined, transition: string, pose?: Pose) {
    if (!card) return
    card.style.transition = transition
    card.style.transform = pose ? stackTransform(pose) : ''
  }

  #follow(dx: number) {
    this.#pose(this.#at(0), 'none', stackDragPose(dx))
    const progress = Math.min(1, Math.abs(dx) / wholeWay)
    for (let depth = 1; depth < Math.min(3, this.#count); depth++) {
      const pose = stackDepthPose(depth, progress)
      this.#pose(this.#at(depth), 'none', { ...pose, rot: pose.rot * this.#side })
    }
  }

  #return() {
    for (const card of this.#cards.values()) this.#pose(card, moving(220))
    this.#after(220, () => this.finish())
  }

  #next() {
    const { top } = this.snapshot()
    // Has to be fetched before the change below, after which depth 0 is the new top card.
    const old = this.#at(0)
    // With more than three cards the old one falls out of the upper three, so `leaving` keeps it
    // drawn while it fades. With two or three it is still among them and only moves to its new
    // place.
    const fades = this.#count > 3
    this.#animating = true
    this.#pose(old, moving(150), stackExitPose(this.#width()))
    for (let depth = 1; depth < Math.min(3, this.#count); depth++) this.#pose(this.#at(depth), moving(240))
    this.change({ top: wrapIndex(top + 1, this.#count), leaving: fades ? top : undefined })
    // The old card goes out for 150 ms and then needs 230 more to get behind the others. That
    // makes 380, so finish at 400 doesn't cut it short.
    this.#after(150, () => {
      this.#pose(old, `${moving(230)}, opacity 200ms linear`, fades ? stackBackPose : undefined)
      if (old && fades) old.style.opacity = '0'
    })
    this.#after(400, () => this.finish())
  }

  #previous() {
    const top = wrapIndex(this.snapshot().top - 1, this.#count)
    const exit = stackExitPose(this.#width())
    this.#animating = true
    for (let depth = 0; depth < Math.min(3, this.#count); depth++) this.#pose(this.#at(depth), moving(240))
    this.change({ top, entering: top })
    // By the next frame the card is drawn.
    const frame = requestAnimationFrame(() => {
      const card = this.#at(0)
      this.#pose(card, 'none', exit)
      // Reading the width makes the browser apply the starting pose. Without it both poses would
      // fall into one style update, and the card would appear in place instead of sliding in.
      void card?.offsetWidth
      this.#pose(card, moving(240))
    })
    // Listed with the timers, so that finish and close stop the frame too.
    this.#timers.push(() => cancelAnimationFrame(frame))
    this.#after(260, () => this.finish())
  }
}
