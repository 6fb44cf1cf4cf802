/*
 * Sorts the messages of hosts into notices and answers to commands, and passes the notices on.
 * `take` looks up the message id in `#kinds`; the handler found there checks or reshapes the
 * event, lets the stores learn from it where it concerns sessions or config, and then tells the
 * watchers of that host through `fanOut`. If the host is the selected one, several kinds also go
 * to `SelectedHostEvents`, after the watchers. Malformed events are dropped or reduced on the way,
 * so an id can be recognised without anybody hearing of it.
 */
import { isCallAnnounce, isCallRead } from '#shared/calls/callNotices.ts'
import { parseRunCut, type RunCut } from '#shared/hosts/runCut.ts'
import { isPhoneSessionId } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import type { HostSettings } from '../hosts/HostSettings.ts'
import type { ProjectWorkspaceStore } from '../hosts/ProjectWorkspaceStore.ts'
import type { SessionModels } from '../models/SessionModels.ts'
import type { HostMessage } from './frames.ts'
import type { HostNotices, HostWatchHandlers, RunNotice, SessionNotice } from './HostNotices.ts'

/** What concerns the whole controller, because it comes from the selected computer. */
export interface SelectedHostEvents {
  run(notice: RunNotice): void
  bgTasks(): void
  queue(event: unknown): void
  sessions(notice: SessionNotice): void
  config(): void
  ws(frame: unknown): void
  tcp(frame: unknown): void
}

interface NoticeParts {
  notices: Pick<HostNotices, 'fanOut'>
  projects: Pick<ProjectWorkspaceStore, 'observe'>
  sessionModels: Pick<SessionModels, 'observeSessionModel' | 'observeDefaultModel'>
  settings: Pick<HostSettings, 'observeConfig'>
}

type Fields = Record<string, unknown>

/** A phone's own session counts as one of the workspace. */
const normalizeSessionNotice = (notice: Fields): Fields =>
  notice.world === 'phone-control' && isPhoneSessionId(notice.sessionId)
    ? { ...notice, world: 'workspace' }
    : notice

/**
 * `device` comes last in the spread, so an event cannot pass itself off as another computer's. An
 * event that is no record leaves a notice with `device` alone.
 */
export function runNotice(host: string, event: unknown): RunNotice {
  const notice: RunNotice = { ...(isRecord(event) && event), device: host }
  // A cut for run `r` in a notice about run `other` is removed, while the rest of the notice
  // stays.
  return withCut(notice, (cut) => cut.runId === notice.runId)
}

/**
 * Works on a fresh copy, because `withCut` changes the notice it is given. A session notice names
 * no run to compare with, so any cut that parses is kept.
 */
const sessionNotice = (event: unknown): SessionNotice =>
  withCut({ ...normalizeSessionNotice(isRecord(event) ? event : {}) }, () => true)

/** Leaves the cut of a run in the notice only when it is one. */
function withCut<Notice extends SessionNotice>(notice: Notice, fits: (cut: RunCut) => boolean) {
  // A notice without the field is not given one; receivers can tell "no reset" by its absence.
  if (!('historyReset' in notice)) return notice
  const cut = parseRunCut(notice.historyReset)
  if (cut && fits(cut)) notice.historyReset = cut
  else delete notice.historyReset
  return notice
}

/** Hands the notices of the user's hosts to those who follow them. */
export class HostNoticeDispatch {
  /**
   * `selectedHost` is a function because the user can select another computer while this object
   * lives on.
   */
  constructor(
    private readonly parts: NoticeParts,
    private readonly selectedHost: () => string | undefined,
    private readonly selected: SelectedHostEvents,
  ) {}

  /** Takes a notice; false when the message is none but belongs to a command. */
  take(host: string, { id, event }: HostMessage) {
    // An event is required: a message with the id `__run__` but no event is no notice, and `take`
    // answers false.
    const handle = event !== undefined && typeof id === 'string' ? this.#kinds[id] : undefined
    handle?.(host, event)
    // True even if the handler found the event malformed, so that it is not mistaken for the
    // answer to a command.
    return handle !== undefined
  }

  /**
   * Keyed by the reserved message ids.
   */
  readonly #kinds: Partial<Record<string, (host: string, event: unknown) => void>> = {
    __attention__: (host, event) => {
      if (isRecord(event)) this.#tell(host, 'attention', event)
    },
    __call__: (host, event) => {
      if (isCallAnnounce(event)) this.#tell(host, 'call', event)
      else if (isCallRead(event)) this.#tell(host, 'callRead', event)
    },
    __run__: (host, event) => {
      const notice = runNotice(host, event)
      this.#tell(host, 'run', notice)
      if (this.#isSelected(host)) this.selected.run(notice)
    },
    __workspace__: (host, event) => {
      if (isRecord(event)) this.#tell(host, 'workspace', event)
    },
    __bgtasks__: (host) => {
      this.#tell(host, 'bgTasks')
      if (this.#isSelected(host)) this.selected.bgTasks()
    },
    __queue__: (host, event) => {
      this.#tell(host, 'queue', event)
      if (this.#isSelected(host)) this.selected.queue(event)
    },
    __sessions__: (host, event) => this.#sessions(host, sessionNotice(event)),
    __config__: (host, event) => {
      if (isRecord(event)) this.#config(host, event)
    },
    __ws__: (host, event) => {
      this.#tell(host, 'ws', event)
      if (this.#isSelected(host)) this.selected.ws(event)
    },
    __tcp__: (host, event) => {
      this.#tell(host, 'tcp', event)
      if (this.#isSelected(host)) this.selected.tcp(event)
    },
  }

  #sessions(host: string, notice: SessionNotice) {
    const { sessionId, world, workspace, cwd, storageGeneration, model } = notice
    // A project is learned from a code session alone, and only when both the workspace and the
    // folder are known.
    if (world === 'code' && workspace && cwd) {
      // The general revision steps in when `sessionRevision` is missing; a revision of 0 is kept.
      const sessionRevision = notice.sessionRevision ?? notice.revision
      this.parts.projects.observe(host, { sessionId, workspace, cwd, sessionRevision, storageGeneration })
    }
    if (typeof model === 'string' && model && typeof sessionId === 'string') {
      // Here any world other than `workspace` is taken for `code`, even a missing one. Sessions of
      // a phone have already been turned into `workspace`.
      const scope = { host, world: world === 'workspace' ? 'workspace' : 'code', sessionId } as const
      this.parts.sessionModels.observeSessionModel(scope, notice, { notice: true })
    }
    this.#tell(host, 'sessions', notice)
    if (this.#isSelected(host)) this.selected.sessions(notice)
  }

  /**
   * `ttsAutoPlay` is taken out first, so neither the watchers nor the settings see the computer's
   * value.
   */
  #config(host: string, { ttsAutoPlay: _, ...config }: Fields) {
    // The hosted model goes first. With `hostedModel` empty and `defaultModel` set to `m`, the
    // result is `m`.
    const model = config.hostedModel || config.defaultModel
    const providerId = config.defaultProviderId
    if (typeof model === 'string' && model) {
      const named = { model, ...(typeof providerId === 'string' && { providerId }) }
      // Learned for whichever host reports it; the settings below follow the selected one alone.
      this.parts.sessionModels.observeDefaultModel(host, named)
    }
    this.#tell(host, 'config', config)
    if (!this.#isSelected(host)) return
    // The settings take in the config before the controller hears of it, so listeners that read
    // them find the new values.
    this.parts.settings.observeConfig(config)
    this.selected.config()
  }

  /**
   * With no computer selected this is false for every host.
   */
  #isSelected = (host: string) => host === this.selectedHost()

  /**
   * The types tie the arguments to the handler's kind, so a call with the wrong payload does not
   * compile.
   */
  #tell<Kind extends keyof HostWatchHandlers>(
    host: string,
    kind: Kind,
    ...args: Parameters<Required<HostWatchHandlers>[Kind]>
  ) {
    this.parts.notices.fanOut(host, (handlers) => {
      const handler = handlers[kind] as ((...given: typeof args) => void) | undefined
      // Called on its own object, so that handlers written as methods can use `this`.
      handler?.apply(handlers, args)
    })
  }
}
