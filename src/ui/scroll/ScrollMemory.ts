import { type Clock, systemClock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'

const saveDelayMs = 150

interface ScrolledList {
  element: Pick<HTMLElement, 'clientHeight' | 'scrollTop'> | null
  /** The list is in sight. */
  active: boolean
  /** Names the list, or one search of it. Without a key nothing is kept. */
  key?: string
  restore?: boolean
}

/** Keeps how far a list is scrolled, and brings it there again as soon as its rows reach so far. */
export class ScrollMemory {
  #list: ScrolledList = { element: null, active: false }
  #saved = 0
  #isPending = false
  /** Where the list was put last by itself: the event for that is nobody's scrolling. */
  #put: number | undefined
  #isAtTopForVisit = false
  #cancelSave: (() => void) | undefined

  constructor(
    private readonly store: KeyValueStore,
    private readonly clock: Clock = systemClock,
  ) {}

  /** Told after each drawing. */
  follow(list: ScrolledList) {
    const before = this.#list
    this.#list = list
    if (list.key !== before.key) this.#takeKey(before)
    const isNewVisit = list.active && !before.active
    if (isNewVisit) this.#isAtTopForVisit = false
    if (isNewVisit || list.element !== before.element) this.#isPending = this.#saved > 0
    if (list.active) this.#restore()
  }

  /** The list came into sight again, perhaps without its place. */
  seen() {
    if (!this.#list.active) return
    if (this.#list.element?.scrollTop === 0) this.#isPending = this.#saved > 0
    this.#restore()
  }

  scrolled = () => {
    const { active, element } = this.#list
    if (!active || !element?.clientHeight) return
    const top = element.scrollTop
    if (top === this.#put) return
    this.#put = undefined
    this.#isAtTopForVisit = this.#isPending = false
    this.#saved = top
    this.#cancelSave?.()
    this.#cancelSave = this.clock.after(saveDelayMs, () => this.save())
  }

  /** Shows the top until the user scrolls; what was kept stays for the next visit. */
  showTopForVisit = () => {
    this.#isAtTopForVisit = true
    this.#isPending = false
    this.#putAt(0)
  }

  /** Does at once what waits to be saved. */
  save(key = this.#list.key) {
    if (!this.#cancelSave) return
    this.#cancelSave()
    this.#cancelSave = undefined
    const top = Math.round(this.#saved)
    if (key && top > 0) this.store.set(key, String(top))
    else if (key) this.store.remove(key)
  }

  #takeKey(before: ScrolledList) {
    this.save(before.key)
    const saved = Number(this.#list.key && this.store.get(this.#list.key))
    this.#saved = saved > 0 && Number.isFinite(saved) ? saved : 0
    this.#isPending = this.#saved > 0
    if (before.element) this.#putAt(0)
  }

  #restore() {
    const { element, restore = true } = this.#list
    if (this.#isAtTopForVisit || !restore || !element || !this.#isPending) return
    if (element.scrollTop !== 0 && element.scrollTop !== this.#put) {
      this.#isPending = false
      return
    }
    this.#putAt(this.#saved)
    this.#isPending = Math.abs(element.scrollTop - this.#saved) > 1
  }

  #putAt(top: number) {
    const { element } = this.#list
    if (!element) return
    element.scrollTop = top
    this.#put = element.scrollTop
  }
}
