import { definedFields } from '#shared/definedFields.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import { type BrowserFrame, readBrowserFrame, readLiveFrame } from '../surface/browserFrame.ts'
import type { DirectInput, EditInput } from '../surface/browserInput.ts'
import type { BrowserVideoReceiver } from './video/BrowserVideoReceiver.ts'

/** Whose browser is looked at: that of one conversation. */
export interface BrowserViewerScope {
  world: World
  sessionId: string
}

export interface BrowserViewerState {
  viewerId: string
  leaseId: string
  generation: number
  /** Who uses the browser; while a human does, the assistant waits. */
  phase: 'ai' | 'human'
  /** The types of input that the browser takes. */
  capabilities: readonly string[]
  videoSupported: boolean
  /** The assistant is about to get the browser back. */
  pendingCompletionId?: string
}

export interface BrowserViewerTab {
  tabId: string
  title: string
  url: string
  active: boolean
  loading: boolean
}

export interface BrowserViewerFrame extends BrowserFrame {
  loading: boolean
  /** Missing where the browser doesn't tell. */
  tabs?: readonly BrowserViewerTab[]
}

export type BrowserViewerInput =
  | DirectInput
  | EditInput
  | { type: 'scroll'; dx: number; dy: number }
  | { type: 'navigate'; url: string }
  | { type: 'tab_select' | 'tab_close'; tabId: string }
  | { type: 'back' | 'forward' | 'reload' | 'stop' | 'tab_new' }

export interface BrowserViewerSnapshot {
  /** The computer is carrying something out. */
  busy: boolean
  /** Nobody knows what became of an input, so no other one goes out. */
  uncertain: boolean
  /** The assistant is getting the browser back. */
  completing: boolean
  /** Nobody looks. */
  suspended: boolean
  /** The assistant has been seen using the browser, so there is something to watch. */
  canWatch: boolean
  /** There is nothing to look at any more. */
  completed: boolean
  state?: BrowserViewerState
  frame?: BrowserViewerFrame
  /** The live picture, or one that may come. */
  video?: BrowserVideoReceiver<BrowserViewerFrame>
  /** A code of the computer's, "connection" or "uncertain". */
  error?: string
  refusal?: 'already_claimed' | 'browser_unavailable' | 'not_controlling'
}

export const emptyPage = 'about:blank'

export function readViewerState(value: unknown): BrowserViewerState | undefined {
  if (!isRecord(value)) return undefined
  const { generation, phase, capabilities, videoSupported } = value
  const viewerId = filledText(value.viewerId)
  const leaseId = filledText(value.leaseId)
  if (!viewerId || !leaseId || typeof generation !== 'number') return undefined
  return definedFields({
    viewerId,
    leaseId,
    generation,
    phase: phase === 'human' ? 'human' : 'ai',
    capabilities: readRows(capabilities, filledText),
    videoSupported: videoSupported === true,
    pendingCompletionId: filledText(value.pendingCompletionId),
  })
}

function readTab(value: unknown): BrowserViewerTab | undefined {
  const tabId = isRecord(value) ? filledText(value.tabId) : undefined
  if (!tabId || !isRecord(value)) return undefined
  return {
    tabId,
    title: filledText(value.title)?.trim() ?? '',
    url: filledText(value.url) ?? '',
    active: value.active === true,
    loading: value.loading === true,
  }
}

/** Reads what came with a picture, or with a video in which that picture is. */
export function readViewerFrame(
  value: unknown,
  before: BrowserViewerFrame | undefined,
  isLive = false,
): BrowserViewerFrame | undefined {
  const frame = (isLive ? readLiveFrame : readBrowserFrame)(value, before)
  if (!frame || !isRecord(value)) return undefined
  const tabs = Array.isArray(value.tabs) ? readRows(value.tabs, readTab) : undefined
  return { ...frame, url: frame.url || emptyPage, loading: value.loading === true, ...(tabs && { tabs }) }
}
