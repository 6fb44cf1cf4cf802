import { Store } from '#shared/Store.ts'

interface Place {
  /** Where the model begins in the list, and how high it is. */
  offset: number
  height: number
  /** Where its group begins. */
  sectionOffset?: number
  /** How much of the list is in sight. */
  visible: number
}

const roomBelow = 28
const roomAbove = 40

/** How far the list has to scroll to show a model with its group's head, if that fits; nothing when it is in sight. */
export function scrollTopFor({ offset, height, sectionOffset = offset, visible }: Place) {
  const end = offset + height
  if (end <= visible - roomBelow && offset >= roomAbove) return
  const withHead = Math.max(0, sectionOffset - 2)
  if (end - withHead <= visible - roomBelow) return withHead
  return Math.max(0, end - (visible - roomBelow))
}

/** Stands for all groups together. */
export const allGroupsKey = '\0all'

const settlingMs = 500
const smoothMs = 700

/** Where the list of models is, and which group that is. Until somebody touches it, it shows the current model. */
export class ModelListScroll extends Store<{ group?: string }> {
  #list: HTMLElement | null = null
  #isTouched = false
  #shownKey: string | undefined
  /** Until then the list moves by itself, and says nothing of where the user is. */
  #quietUntil = 0

  constructor(private readonly now: () => number = () => performance.now()) {
    super({})
  }

  /** The list's `ref`. Its groups have `data-group`, its models `data-key`. */
  attach = (list: HTMLElement | null) => {
    this.#list = list
    if (!list) return
    const ended = new AbortController()
    const options = { passive: true, signal: ended.signal }
    for (const touch of ['wheel', 'touchstart', 'pointerdown'])
      list.addEventListener(touch, this.#touched, options)
    list.addEventListener('scroll', this.#scrolled, options)
    return () => ended.abort()
  }

  /** Brings the current model into sight; once now, and once more when everything has its place. */
  showCurrent(key: string | undefined, group: string | undefined) {
    const show = () => this.#show(key, group)
    show()
    const frame = requestAnimationFrame(show)
    return () => cancelAnimationFrame(frame)
  }

  #show(key: string | undefined, group: string | undefined) {
    const list = this.#list
    if (!list || this.#isTouched) return
    if (group !== undefined) this.#keepQuiet(group, settlingMs)
    const row = [...list.querySelectorAll<HTMLElement>('[data-key]')].find((one) => one.dataset.key === key)
    if (!row || this.#shownKey === key || list.clientHeight === 0) return
    const section = row.closest<HTMLElement>('[data-group]')
    const top = scrollTopFor({
      offset: this.#offset(row),
      height: row.offsetHeight,
      ...(section && { sectionOffset: this.#offset(section) }),
      visible: list.clientHeight,
    })
    this.#shownKey = key
    if (top !== undefined) list.scrollTop = top
  }

  /** The user chose a group. */
  goTo(group: string) {
    this.#isTouched = true
    this.#keepQuiet(group, smoothMs)
    const section = this.#sections().find((one) => one.dataset.group === group)
    const top = section ? Math.max(0, this.#offset(section) - 2) : 0
    this.#list?.scrollTo({ top, behavior: 'smooth' })
  }

  /** The user searches: the list begins anew with this group. */
  beginWith(group: string | undefined) {
    this.#isTouched = true
    this.#quietUntil = 0
    this.#list?.scrollTo({ top: 0 })
    this.change({ group })
  }

  #touched = () => {
    this.#isTouched = true
  }

  #scrolled = () => {
    const list = this.#list
    if (!list || this.now() < this.#quietUntil) return
    const sections = this.#sections()
    const isAtEnd = list.scrollTop + list.clientHeight >= list.scrollHeight - 2
    const reached = sections.filter((section) => this.#offset(section) <= list.scrollTop + roomAbove)
    const section = isAtEnd ? sections.at(-1) : (reached.at(-1) ?? sections[0])
    if (section) this.change({ group: section.dataset.group })
  }

  #keepQuiet(group: string, ms: number) {
    this.#quietUntil = this.now() + ms
    this.change({ group })
  }

  #sections = () => [...(this.#list?.querySelectorAll<HTMLElement>('[data-group]') ?? [])]

  #offset(element: HTMLElement) {
    const list = this.#list!
    return element.getBoundingClientRect().top - list.getBoundingClientRect().top + list.scrollTop
  }
}
