import { sessionPanels } from '#agent/sessions/SessionPanel.ts'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { Changes } from '#relay/changes.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { Listeners } from '#shared/Listeners.ts'
import { askBefore, LeaveQuestions } from '#ui/layers/leaving.ts'
import { leaveRooms } from '#ui/rooms.ts'
import { defaultAssistantKey, pickDefaultAssistant } from './assistants.ts'
import { lastTabKey, type MainTabId, parseStoredTab } from './mainTabs.ts'
import {
  firstNavigation,
  isReturnVisible,
  type Navigation,
  navigate,
  type Step,
  selectedHost,
} from './navigation.ts'

/** What moving about needs of the controller. */
export interface Computers {
  readonly hosts: readonly HostRow[]
  /** The relay has told them; before, none means nothing. */
  readonly hostsSeen: boolean
  host: string | undefined
  selectHost(device: string): void
  readonly changes: Pick<Changes, 'subscribe'>
}

/** Moves the user through the app and keeps the controller's selected computer in step. */
export class TabNavigator {
  /** What is open over the sessions of the open computer, or beside them. */
  readonly panels = sessionPanels()
  #now: Navigation
  readonly #listeners = new Listeners()
  /** What is under way in the open conversation with an assistant, and in that with a colleague. */
  readonly questions = { assistant: new LeaveQuestions(), colleague: new LeaveQuestions() }
  #hasEnteredCloud = false

  constructor(
    private readonly ctl: Computers,
    private readonly clouds: Pick<CloudHosts, 'snapshot' | 'subscribe'>,
    /** An assistant in the cloud that can't be talked to is only being started anew. */
    private readonly isCloudKept: (device: string) => boolean = () => false,
    private readonly store: KeyValueStore = keyValue,
  ) {
    this.#now = firstNavigation(parseStoredTab(store.get(lastTabKey)), store.get(defaultAssistantKey))
  }

  snapshot = () => this.#now

  subscribe = this.#listeners.add

  /** Follows the lists of computers and of assistants in the cloud; the answer ends it. */
  start() {
    const stops = [this.ctl.changes.subscribe(this.settle), this.clouds.subscribe(this.settle)]
    this.settle()
    return () => {
      for (const stop of stops) stop()
    }
  }

  selectTab(tab: MainTabId, hear = (_isThere: boolean) => {}) {
    if (tab !== 'workspace') return this.#show({ type: 'tab', tab }, hear)
    const open = this.#now.assistant
    const assistant = isCloudHostId(open?.device) ? open : this.#defaultAssistant()
    this.#show({ type: 'tab', tab, ...(assistant && { assistant }) }, hear)
  }

  /** Opens the conversation with a computer's assistant, the main one unless a session is named. */
  openAssistant(host: HostRow, session?: string) {
    this.#show({ type: 'assistant', host, ...(session && { session }) })
  }

  showAssistants() {
    this.#show({ type: 'assistants' })
  }

  showMainConversation() {
    this.#go({ type: 'main-conversation' })
  }

  /** Opens the sessions of a computer, and one of them if it is named. */
  openComputer(host: HostRow, session?: string) {
    this.#show({ type: 'computer', host }, (isThere) => {
      if (isThere && session) this.panels.open({ kind: 'chat', id: session })
    })
  }

  showComputers() {
    this.#go({ type: 'computers' })
  }

  /** Opens the conversation with an AI colleague. */
  openColleague(host: HostRow, session: string) {
    this.#show({ type: 'colleague', host, session })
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

  /** Whether all that is open may end, as with a sign-out. What is under way there may ask first. */
  mayEnd = () =>
    new Promise<boolean>((hear) => {
      const { assistant, colleague } = this.questions
      askBefore([...assistant.all, ...colleague.all, ...this.panels.questions], hear)
    })

  /** Leads to a place in the tabs, whichever room lies over them. What closes by that may ask first. */
  #show(step: Step, hear?: (isThere: boolean) => void) {
    leaveRooms((isFree) => (isFree ? this.#go(step, hear) : hear?.(false)))
  }

  #go(step: Step, hear = (_isThere: boolean) => {}) {
    const before = this.#now
    const next = navigate(before, step)
    askBefore(this.#leftBy(before, next), (isFree) => {
      const isWanted = isFree && this.#now === before
      if (isWanted) this.#arrive(before, next)
      hear(isWanted)
    })
  }

  /** What was open is gone, so nobody is asked. */
  #lose = (type: 'computers' | 'lost') => this.#arrive(this.#now, navigate(this.#now, { type }))

  #leftBy(before: Navigation, next: Navigation) {
    const { assistant, colleague } = this.questions
    return [
      next.assistant?.device !== before.assistant?.device || next.session !== before.session
        ? assistant.all
        : [],
      next.colleague?.session !== before.colleague?.session ? colleague.all : [],
      next.computer !== before.computer ? this.panels.questions : [],
    ].flat()
  }

  #arrive(before: Navigation, next: Navigation) {
    this.#now = next
    if (next.computer !== before.computer) this.panels.closeAll()
    if (next.tab !== before.tab) this.store.set(lastTabKey, next.tab)
    if (next.last && next.last !== before.last) this.store.set(defaultAssistantKey, next.last)
    this.#select(selectedHost(next)?.device)
    this.#listeners.tell()
    this.settle()
  }

  /** Before anything is drawn: a conversation takes the computer that is selected when it opens. */
  #select(device: string | undefined) {
    if (!device || !this.#isSelectable(device)) this.ctl.host = undefined
    else if (device !== this.ctl.host) this.ctl.selectHost(device)
  }

  /** With a renewed sign-in an assistant in the cloud has to be found again first. */
  #isSelectable(device: string) {
    const { isKnown, hosts } = this.clouds.snapshot()
    return !isCloudHostId(device) || (isKnown && hosts.some((host) => host.device === device && host.online))
  }

  /** A computer may be away for a while; an assistant in the cloud is there or it isn't. */
  #isGone(device: string) {
    if (!isCloudHostId(device)) return !this.ctl.hosts.some((host) => host.device === device)
    const isThere = this.clouds.snapshot().hosts.some((host) => host.device === device && host.online)
    return !isThere && !this.isCloudKept(device)
  }

  #defaultAssistant = () => pickDefaultAssistant(this.ctl.hosts, this.#now.last)

  /** Opens the assistant that the tab waits for, and leaves a computer that is gone. */
  settle = () => {
    const { tab, assistant, computer, autoOpen } = this.#now
    if (assistant && this.#isGone(assistant.device)) return this.#lose('lost')
    if (computer && this.#isGone(computer.device)) return this.#lose('computers')
    const selected = selectedHost(this.#now)
    if (selected) this.#select(selected.device)
    if (assistant || tab !== 'workspace' || !autoOpen) return
    const host = this.#defaultAssistant() ?? this.#onlyInCloud()
    if (!host) return
    this.#hasEnteredCloud ||= isCloudHostId(host.device)
    this.#go({ type: 'found', host })
  }

  /** Without any computer the assistant in the cloud opens, but by itself only once: whoever left it wants the list. */
  #onlyInCloud() {
    const { hosts, hostsSeen } = this.ctl
    const { isKnown, hosts: clouds } = this.clouds.snapshot()
    if (this.#hasEnteredCloud || !hostsSeen || hosts.length > 0 || !isKnown) return undefined
    return clouds.find(({ online }) => online)
  }
}
