import type { HostRow } from '#relay/socket/frames.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { mainWorkspaceSessionId } from '#shared/hosts/sessionIds.ts'
import { nextOpening } from '#ui/layers/laterPages.ts'
import type { PaneMotion } from '#ui/panes/paneEntry.ts'
import type { MainTabId } from './mainTabs.ts'

/** Where the signed-in user is. */
export interface Navigation {
  tab: MainTabId
  /** Tabs that were shown: their screens stay as they were left. */
  visited: readonly MainTabId[]
  /** The computer whose assistant was open last. */
  last?: string
  /** The computer whose assistant is open on the assistant tab; its conversation stays while other tabs show. */
  assistant?: HostRow
  /** A conversation with it other than the main one. */
  session?: string
  /** The assistant that Back returns to from the list. */
  returnTo?: HostRow
  /** The assistant tab opens the default assistant as soon as there is one. */
  autoOpen: boolean
  /** The computer whose sessions are open on the code tab; they stay while other tabs show. */
  computer?: HostRow
  /** The AI colleague whose conversation is open on their tab, and the computer on which it is. */
  colleague?: { session: string; host: HostRow }
  /** When a conversation or computer was opened last on a tab, though it may have stood there already. */
  openedAt: Partial<Record<MainTabId, number>>
  /** How what this step shows comes in. */
  motion: PaneMotion
}

export type Step =
  /** A tab was chosen; the assistant tab opens the default assistant. */
  | { type: 'tab'; tab: MainTabId; assistant?: HostRow }
  | { type: 'assistant'; host: HostRow; session?: string }
  /** The default assistant has turned up for the open tab. */
  | { type: 'found'; host: HostRow }
  /** The list of assistants, whichever was open. */
  | { type: 'assistants' }
  | { type: 'main-conversation' }
  /** The list of computers, whichever was open. */
  | { type: 'computers' }
  /** The sessions of a computer. */
  | { type: 'computer'; host: HostRow }
  | { type: 'colleague'; session: string; host: HostRow }
  | { type: 'back' }
  | { type: 'return' }
  /** The computer of the open conversation is gone, or the assistant in the cloud. */
  | { type: 'lost' }

export const firstNavigation = (tab: MainTabId, last?: string): Navigation => ({
  tab,
  ...(last && { last }),
  visited: [tab],
  autoOpen: true,
  openedAt: {},
  motion: 'fade',
})

export function navigate(before: Navigation, step: Step): Navigation {
  const next = { ...before, ...changes(before, step) }
  const visited = before.visited.includes(next.tab) ? before.visited : [...before.visited, next.tab]
  return { ...next, visited, motion: step.type === 'found' ? 'fade' : motionBetween(before, next) }
}

function changes(nav: Navigation, step: Step): Partial<Navigation> {
  switch (step.type) {
    case 'tab': {
      const left = { tab: step.tab, returnTo: undefined }
      // Who is there already wants to see its first level.
      if (step.tab === 'code' && nav.tab === 'code') return { ...left, computer: undefined }
      if (step.tab === 'colleagues' && nav.tab === 'colleagues') return { ...left, colleague: undefined }
      if (step.tab !== 'workspace') return left
      return {
        ...left,
        ...(step.assistant ? opened(step.assistant, sessionWith(nav, step.assistant)) : closed(true)),
      }
    }
    case 'assistant':
      return { ...shown(nav, 'workspace'), ...opened(step.host, step.session) }
    case 'found':
      return opened(step.host)
    case 'assistants':
      return { tab: 'workspace', returnTo: undefined, ...closed(false) }
    case 'main-conversation':
      return { session: undefined, openedAt: { ...nav.openedAt, workspace: 0 } }
    case 'computers':
      return { computer: undefined }
    case 'computer':
      return { ...shown(nav, 'code'), computer: step.host }
    case 'colleague': {
      const { host, session } = step
      return { ...shown(nav, 'colleagues'), colleague: { host, session } }
    }
    case 'back':
      if (nav.tab === 'code') return { computer: undefined }
      if (nav.tab === 'colleagues') return { colleague: undefined }
      return nav.tab === 'workspace' ? { returnTo: nav.assistant, ...closed(false) } : {}
    case 'return':
      return nav.returnTo ? { returnTo: undefined, ...opened(nav.returnTo) } : {}
    case 'lost':
      return closed(false)
  }
}

const shown = ({ openedAt }: Navigation, tab: MainTabId): Partial<Navigation> => ({
  tab,
  returnTo: undefined,
  openedAt: { ...openedAt, [tab]: nextOpening() },
})

const opened = (assistant: HostRow, session?: string): Partial<Navigation> => ({
  assistant,
  ...(!isCloudHostId(assistant.device) && { last: assistant.device }),
  session: session === mainWorkspaceSessionId ? undefined : session,
  autoOpen: false,
})

const closed = (autoOpen: boolean): Partial<Navigation> => ({
  assistant: undefined,
  session: undefined,
  autoOpen,
})

const sessionWith = ({ assistant, session }: Navigation, { device }: HostRow) =>
  assistant?.device === device ? session : undefined

/** Inside a tab one goes forth and back; between tabs nothing moves. */
function motionBetween(before: Navigation, next: Navigation): PaneMotion {
  if (before.tab !== next.tab) return 'fade'
  if (next.tab === 'code') {
    if (next.computer) return before.computer ? 'fade' : 'push'
    return before.computer ? 'pop' : 'fade'
  }
  if (next.tab === 'colleagues') return next.colleague ? 'push' : 'pop'
  if (next.assistant) return next.assistant.device === before.assistant?.device ? 'fade' : 'push'
  return before.assistant ? 'pop' : 'fade'
}

/** The computer that commands go to which name none. */
export const selectedHost = ({ tab, assistant, colleague, computer }: Navigation) =>
  (tab === 'code' && computer) || (tab === 'colleagues' && colleague?.host) || assistant

/** The list of assistants was reached by going back, so Back leads to the conversation again. */
export const isReturnVisible = ({ tab, assistant, returnTo }: Navigation) =>
  tab === 'workspace' && !assistant && returnTo !== undefined

/** Something lies over the tab's first level. */
export const isSubscreenOpen = (nav: Navigation) =>
  isReturnVisible(nav) ||
  (nav.tab === 'workspace' && nav.session !== undefined) ||
  (nav.tab === 'code' && nav.computer !== undefined) ||
  (nav.tab === 'colleagues' && nav.colleague !== undefined)

type TabBarPlace =
  /** Under the composer of the conversation. */
  | 'conversation'
  /** Floating over the list, or over the first of two columns. */
  | 'list'

interface Surroundings {
  wide: boolean
  /** The navigation stands in a rail at the side. */
  rail: boolean
  /** The user's one computer is in the cloud, and the list of its sessions is in sight. */
  isOneInCloud?: boolean
}

/** The one place where the tab bar stands, if any. */
export function tabBarPlace(
  nav: Navigation,
  { wide, rail, isOneInCloud }: Surroundings,
): TabBarPlace | undefined {
  if (rail || isReturnVisible(nav)) return undefined
  if (nav.tab === 'chat') return wide ? 'list' : 'conversation'
  if (nav.tab === 'code' && nav.computer) return wide || isOneInCloud ? 'list' : undefined
  if (nav.tab === 'colleagues' && nav.colleague) return wide ? 'list' : undefined
  if (nav.tab !== 'workspace' || !nav.assistant) return 'list'
  if (nav.session) return undefined
  return wide ? 'list' : 'conversation'
}

/** The computer whose greeting the assistant tab announces: none while the assistant in the cloud is open. */
export const greeterOn = ({ assistant }: Navigation, device: string | undefined) =>
  isCloudHostId(assistant?.device) ? undefined : device
