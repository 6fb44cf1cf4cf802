import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { Changes } from '#relay/changes.ts'
import type { HostRow } from '#relay/frames.ts'
import { defaultAssistantKey, pickDefaultAssistant } from './assistants.ts'
import { type MainTabId, parseStoredTab } from './mainTabs.ts'
import { firstNavigation, isReturnVisible, type Navigation, navigate, type Step } from './navigation.ts'

const lastTabKey = 'tovra.lastTab'

/** What moving about needs of the controller. */
export interface Computers {
  readonly hosts: readonly HostRow[]
  host: string | undefined
  selectHost(device: string): void
  readonly changes: Pick<Changes, 'subscribe'>
}

/** Moves the user through the app and keeps the controller's selected computer in step. */
export class TabNavigator {
  #now: Navigation
  readonly #listeners = new Set<() => void>()

  constructor(
    private readonly ctl: Computers,
    private readonly store: KeyValueStore = keyValue,
  ) {
    this.#now = firstNavigation(parseStoredTab(store.get(lastTabKey)), store.get(defaultAssistantKey))
  }

  snapshot = () => this.#now

  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** Follows the list of computers; the answer ends it. */
  start() {
    const unfollow = this.ctl.changes.subscribe(this.#settle)
    this.#settle()
    return unfollow
  }

  selectTab(tab: MainTabId) {
    if (tab !== 'workspace') return this.#go({ type: 'tab', tab })
    const assistant = this.#defaultAssistant()
    this.#go({ type: 'tab', tab, ...(assistant && { assistant }) })
  }

  /** Opens the conversation with a computer's assistant, the main one unless a session is named. */
  openAssistant(host: HostRow, session?: string) {
    this.#go({ type: 'assistant', host, ...(session && { session }) })
  }

  /** The same by the user's choice, which the tab remembers. */
  chooseAssistant(host: HostRow) {
    this.store.set(defaultAssistantKey, host.device)
    this.#go({ type: 'assistant', host, chosen: true })
  }

  showAssistants() {
    this.#go({ type: 'assistants' })
  }

  showMainConversation() {
    this.#go({ type: 'main-conversation' })
  }

  goBack() {
    this.#go({ type: 'back' })
  }

  /** From the list of assistants back into the conversation; false where there is none to return to. */
  returnToLastAssistant() {
    if (!isReturnVisible(this.#now)) return false
    this.#go({ type: 'return' })
    return true
  }

  #go(step: Step) {
    const before = this.#now
    const next = navigate(before, step)
    this.#now = next
    if (next.tab !== before.tab) this.store.set(lastTabKey, next.tab)
    this.#select(next.assistant?.device)
    for (const listener of this.#listeners) listener()
    this.#settle()
  }

  /** Before anything is drawn: a conversation takes the computer that is selected when it opens. */
  #select(device: string | undefined) {
    if (device === this.ctl.host) return
    if (device) this.ctl.selectHost(device)
    else this.ctl.host = undefined
  }

  #defaultAssistant = () => pickDefaultAssistant(this.ctl.hosts, this.#now.chosen)

  /** Opens the assistant that the tab waits for, and leaves one whose computer is no longer listed. */
  #settle = () => {
    const { tab, assistant, autoOpen } = this.#now
    if (assistant) {
      const isListed = this.ctl.hosts.some(({ device }) => device === assistant.device)
      if (!isListed) this.#go({ type: 'lost' })
    } else if (tab === 'workspace' && autoOpen) {
      const host = this.#defaultAssistant()
      if (host) this.#go({ type: 'found', host })
    }
  }
}
