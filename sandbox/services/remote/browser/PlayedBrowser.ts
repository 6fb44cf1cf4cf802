/*
 * Plays a browser with tabs, each of which keeps its own history of PlayedSite pages. Inputs come
 * in through apply, which changes the active tab or its page and answers with a code when it
 * refuses. Loading is only a matter of time: a visit shows the new page at once and the tab counts
 * as loading until the clock passes loadsUntil. A touch runs from start to end or cancel, with one
 * press held for the whole browser.
 */
import { randomUUID } from 'node:crypto'
import type { BrowserInput } from './inputs.ts'
import { PlayedSite } from './PlayedSite.ts'

const mostTabs = 20
const loadingMs = 700

interface Tab {
  id: string
  /** What was visited, with the page that is shown at `at`. */
  visited: PlayedSite[]
  at: number
  loadsUntil: number
}

/** The browser that an assistant uses for one of its conversations. */
export class PlayedBrowser {
  #tabs: Tab[] = []
  /**
   * Set by the constructor from the first address, so the list of addresses must not be empty.
   */
  #active!: Tab
  #press: { id: string; x: number; y: number } | undefined

  constructor(
    addresses: readonly string[],
    private readonly now: () => number,
  ) {
    for (const url of addresses) this.#add(url)
    this.#active = this.#tabs[0]!
  }

  get site() {
    return this.#active.visited[this.#active.at]!
  }

  get isLoading() {
    return this.#active.loadsUntil > this.now()
  }

  get tabs() {
    return this.#tabs.map((tab) => {
      const { title, url } = tab.visited[tab.at]!
      return {
        tabId: tab.id,
        title,
        url,
        active: tab === this.#active,
        loading: tab.loadsUntil > this.now(),
      }
    })
  }

  /** Carries it out, or says why it can't be. */
  apply(input: BrowserInput): string | undefined {
    switch (input.type) {
      case 'direct':
        return this.#touch(input)
      case 'edit':
        // An edit must name the field that has the focus. After a Tab from 'name' to 'password',
        // another edit for 'name' is refused.
        if (this.site.focused !== input.targetId) return 'focus_changed'
        if (input.action === 'insert') this.site.insert(input.text)
        else this.site.key(input.key)
        return undefined
      case 'scroll':
        return void this.site.scroll(input.dy)
      case 'navigate':
        return void this.#visit(input.url)
      case 'back':
        return void this.#go(-1)
      case 'forward':
        return void this.#go(1)
      case 'reload':
        return void this.#load()
      case 'stop':
        // Any time that has passed will do; the page itself has been there since the visit.
        this.#active.loadsUntil = 0
        return undefined
      case 'tab_new':
        if (this.#tabs.length >= mostTabs) return 'tab_limit'
        this.#active = this.#add('about:blank')
        return undefined
      default:
        return this.#changeTabs(input.type, input.tabId)
    }
  }

  #touch({ interactionId: id, phase, x, y }: Extract<BrowserInput, { type: 'direct' }>) {
    if (phase === 'start') {
      if (this.#press) return 'gesture_active'
      this.#press = { id, x, y }
      return undefined
    }
    const press = this.#press
    // Also meets a finger whose press was dropped by letGo().
    if (press?.id !== id) return 'stale_gesture'
    if (phase === 'move') return undefined
    this.#press = undefined
    // Distances are fractions of the page. From (0.5, 0.32) to (0.5, 0.33) is 0.01 and still a
    // tap; to (0.5, 0.35) is 0.03 and does nothing.
    if (phase === 'cancel' || Math.hypot(press.x - x, press.y - y) > 0.02) return undefined
    const url = this.site.tap(x, y)
    if (url) this.#visit(url)
    return undefined
  }

  /** Somebody has a finger on the page. */
  get isPressed() {
    return this.#press !== undefined
  }

  /** Whoever held it is gone. */
  letGo() {
    this.#press = undefined
  }

  #changeTabs(type: 'tab_select' | 'tab_close', id: string) {
    const tab = this.#tabs.find((candidate) => candidate.id === id)
    if (!tab) return 'invalid_tab'
    if (type === 'tab_select') {
      this.#active = tab
      return undefined
    }
    const at = this.#tabs.indexOf(tab)
    this.#tabs = this.#tabs.filter((other) => other !== tab)
    // A browser has at least one tab, so that there is an active one for the next line to find.
    if (this.#tabs.length === 0) this.#add('about:blank')
    // The right neighbour moves up into the freed place. Of A, B and C, closing an active B (1)
    // leads to C; closing an active C (2) is capped at 1 and leads to B.
    if (tab === this.#active) this.#active = this.#tabs[Math.min(at, this.#tabs.length - 1)]!
    return undefined
  }

  #add(url: string) {
    const tab: Tab = { id: randomUUID(), visited: [new PlayedSite(url)], at: 0, loadsUntil: 0 }
    this.#tabs.push(tab)
    return tab
  }

  #visit(url: string) {
    const tab = this.#active
    // A visit drops whatever lay ahead: with [a, b, c] at 0, going to d leaves [a, d] at 1.
    tab.visited = [...tab.visited.slice(0, tab.at + 1), new PlayedSite(url)]
    tab.at++
    this.#load()
  }

  #go(step: number) {
    const at = this.#active.at + step
    // Before the first page and after the last there is nothing, and the step is ignored. Pages in
    // the history are the same objects as before, so they keep their text and scroll position.
    if (!this.#active.visited[at]) return
    this.#active.at = at
    this.#load()
  }

  #load() {
    this.#active.loadsUntil = this.now() + loadingMs
  }
}
