/*
 * Reads, saves and follows project folders through three host commands, with one entry for each
 * identity, host and session. A load counts only while the entry's generation is the one it
 * started with, and a save only while its own request object is still pending, so late answers
 * can't overwrite newer state. A save that fails without a clear refusal becomes `unknown` and
 * blocks further saves until `#reconcile` finds its receipt, sends it again under the same id, or
 * learns that the folders moved on. Listeners are told after state changes, but not for entries of
 * an earlier identity.
 */
import { type ProjectWorkspaceReply, parseProjectWorkspaceReply } from '#shared/hosts/projectWorkspace.ts'
import { Listeners } from '#shared/Listeners.ts'
import { errorMessage, isHostReplyError, ProjectWorkspaceNotSentError } from '../errors.ts'
import type { ControllerLink } from '../link.ts'
import {
  ProjectWorkspaceEntry,
  type ProjectWorkspaceSaveRequest,
  type ProjectWorkspaceState,
} from './ProjectWorkspaceEntry.ts'

type ProjectLink = Pick<ControllerLink, 'accountName' | 'cloudTargets' | 'command' | 'conn' | 'host'>

/** The session whose folders are meant; the selected host's when none is named. */
interface ProjectScope {
  host?: string
  sessionId: string
}

interface ReconcileOptions {
  /** Sends the save again when the host never got it. */
  retry?: boolean
  /** Asked right before that. */
  canRetry?(): boolean
}

type ProjectMethod = 'get' | 'save' | 'receipt'

const requestTimeoutMs = 45_000
/**
 * Matches an error such as "Unknown method: sessions.project.get", by which a host shows that it
 * doesn't have these commands.
 */
const unsupported = /unknown (method|command):?\s+sessions\.project\.(get|save|receipt)/i
const outOfDate = /PROJECT_WORKSPACE_(CONFLICT|MISSING)/

const shownError = (error: unknown) => {
  const text = errorMessage(error)
  return unsupported.test(text) ? '这台电脑尚不支持项目文件夹，请先更新电脑客户端' : text
}

/**
 * Checks the id too, because a receipt for another save says nothing about this one.
 */
function parseReceipt(value: unknown, { sessionId, requestId }: ProjectWorkspaceSaveRequest) {
  const receipt = parseProjectWorkspaceReply(value, sessionId)
  if (receipt.saved !== true || receipt.requestId !== requestId) {
    throw new Error('Invalid project workspace save reply')
  }
  return receipt
}

/** The project folders of coding sessions: read, followed, and saved so that no save is lost or doubled. */
export class ProjectWorkspaceStore {
  readonly #entries = new Map<string, ProjectWorkspaceEntry>()
  readonly #listeners = new Listeners()
  readonly onProjectWorkspacesChanged = this.#listeners.add

  constructor(private readonly link: ProjectLink) {}

  projectHost({ host = this.link.host }: { host?: string }) {
    if (!host) throw new Error('请选择项目所属的电脑')
    return host
  }

  /**
   * Asking for the state creates an `idle` entry if there is none, and throws when no host is
   * named or selected.
   */
  projectWorkspaceState = (scope: ProjectScope): ProjectWorkspaceState => this.#entryOf(scope).state

  observeProjectWorkspace = (scope: ProjectScope, reply: { sessionId?: unknown }) =>
    reply.sessionId === scope.sessionId && this.observe(this.projectHost(scope), reply)

  /** Takes folders that the host told by itself; true when they were news. */
  observe(host: string, reply: unknown): boolean {
    // Malformed news are dropped with false instead of throwing, as no caller asked for them.
    let parsed: ProjectWorkspaceReply
    try {
      parsed = parseProjectWorkspaceReply(reply)
    } catch {
      return false
    }
    const entry = this.#entry(host, parsed.sessionId)
    if (!entry.accept(parsed)) return false
    // Makes a load that is still running outdated, so its older answer can't replace these
    // folders.
    entry.generation++
    this.#notify(entry)
    return true
  }

  /** Reads the session's folders; null when it has none. */
  loadProjectWorkspace = async (scope: ProjectScope) => this.#load(this.#entryOf(scope))

  /**
   * Shows the folders already known while it reads: `loading` appears only when there is no
   * snapshot and no open save.
   */
  async #load(entry: ProjectWorkspaceEntry): Promise<ProjectWorkspaceReply | null> {
    entry.loading()
    const { generation } = entry
    const isCurrent = () => entry.generation === generation
    this.#notify(entry)
    try {
      const reply = await this.#read(entry)
      if (isCurrent()) {
        entry.loaded(reply)
        this.#notify(entry)
      }
      // An overtaken load returns the newer snapshot, not its own reply. After a current load that
      // found nothing there is no snapshot, and null comes through.
      return entry.snapshot ?? reply
    } catch (error) {
      if (isCurrent()) {
        entry.loadFailed(shownError(error))
        this.#notify(entry)
      }
      throw error
    }
  }

  /**
   * Both phase checks and `entry.saving` run without an await between them, so of two calls made
   * together the second finds `saving` and fails.
   */
  async saveProjectWorkspace(scope: ProjectScope, request: ProjectWorkspaceSaveRequest) {
    if (request.sessionId !== scope.sessionId) throw new Error('项目目录保存的会话不匹配')
    const entry = this.#entryOf(scope)
    if (entry.state.phase === 'saving') throw new Error('项目文件夹正在保存，请等待回执')
    if (entry.state.phase === 'unknown') throw new Error('请先核对上一次保存结果，不能重复提交')
    // New folders have no storage to match, so nothing is filled in for `create`. A generation
    // named in the request wins over the snapshot's.
    const known = request.create ? undefined : entry.snapshot?.storageGeneration
    const expectedGeneration = request.expectedGeneration ?? known
    const save = { ...request, ...(expectedGeneration !== undefined && { expectedGeneration }) }
    entry.saving(save)
    this.#notify(entry)
    // Compares the object, not the id: storage that was replaced or folders that went missing
    // clear `pendingInput`, and the late receipt must not touch the entry then.
    const isWaiting = () => entry.pendingInput === save
    try {
      const receipt = parseReceipt(await this.#request(entry, 'save', save), save)
      if (isWaiting()) {
        entry.saved(receipt)
        this.#notify(entry)
      }
      return receipt
    } catch (error) {
      if (isWaiting()) {
        // Only an error reply from the host, or a save that was never sent, is certain not to have
        // counted. After a timeout the host may have saved, so the request stays pending.
        const isRefused = isHostReplyError(error) || error instanceof ProjectWorkspaceNotSentError
        if (isRefused) entry.refused(shownError(error))
        else entry.unresolved(shownError(error))
        this.#notify(entry)
      }
      throw error
    }
  }

  /** Finds out what became of a save of unknown outcome; null when that can't be said, or nothing is open. */
  reconcileProjectWorkspace = async (scope: ProjectScope, options?: ReconcileOptions) =>
    this.#reconcile(this.#entryOf(scope), options)

  async #reconcile(entry: ProjectWorkspaceEntry, options?: ReconcileOptions) {
    if (entry.recovery) return entry.recovery
    const save = entry.pendingInput
    if (entry.state.phase !== 'unknown' || !save) return null
    // The cleanup runs in a later microtask, so it can't come before the assignment below and
    // leave a finished recovery in place.
    const recovery = this.#recover(entry, save, options).finally(() => {
      entry.recovery = undefined
    })
    entry.recovery = recovery
    return recovery
  }

  async #recover(
    entry: ProjectWorkspaceEntry,
    save: ProjectWorkspaceSaveRequest,
    { retry, canRetry }: ReconcileOptions = {},
  ) {
    // Asked again after each await, since news, a load or a new sign-in may have ended the save in
    // the meantime.
    const isWanted = () => entry.pendingInput === save && this.#isPresent(entry)
    const { sessionId, requestId } = save
    let isResent = false
    try {
      let answer = await this.#request(entry, 'receipt', { sessionId, requestId })
      if (!isWanted()) return null
      if (answer == null) {
        // Without `retry`, as in `refresh`, a missing receipt changes nothing. Only an explicit
        // false from `canRetry` stops the resend; an absent callback lets it pass.
        if (!retry || canRetry?.() === false) return null
        isResent = true
        // Sends the same object with its old `requestId`, so the host can count it once even if
        // the first one arrives after all.
        answer = await this.#request(entry, 'save', save)
      }
      const receipt = parseReceipt(answer, save)
      if (!isWanted()) return null
      entry.saved(receipt)
      this.#notify(entry)
      return receipt
    } catch (error) {
      if (!isWanted()) throw error
      const message = shownError(error)
      // A conflict matters only after a resend, where it shows that the edit's starting point may
      // be gone.
      if (isResent && isHostReplyError(error) && outOfDate.test(message)) {
        await this.#readInstead(entry, save, isWanted, message)
      }
      // Adds the message to whatever phase the read left: `error`, `missing` or still `unknown`.
      entry.failed(message)
      this.#notify(entry)
      throw error
    }
  }

  /** The folders changed on the host since the edit began: shows those, and the edit is over. */
  async #readInstead(
    entry: ProjectWorkspaceEntry,
    save: ProjectWorkspaceSaveRequest,
    isWanted: () => boolean,
    message: string,
  ) {
    const { generation } = entry
    const reply = await this.#read(entry).catch(() => undefined)
    // Undefined means that the read failed and proves nothing; null means that the host has no
    // folders.
    if (reply === undefined || !isWanted() || entry.generation !== generation) return
    if (!reply) return entry.missing()
    // With expected revision 1, a host at revision 5 has moved on. At revision 1 in the same
    // storage it hasn't, and the save stays open.
    const hasMovedOn =
      reply.workspace.revision > save.expectedRevision || reply.storageGeneration !== save.expectedGeneration
    if (hasMovedOn && entry.accept(reply)) entry.refused(message)
  }

  /** Settles open saves and reads everything anew, after the link was away. */
  async refresh() {
    // An entry that is `saving` still waits for its own request, which will settle it.
    const entries = [...this.#entries.values()].filter(
      (entry) => this.#isPresent(entry) && entry.state.phase !== 'saving',
    )
    await Promise.all(
      entries.map(async (entry) => {
        // A failed lookup must not keep the folders from being read. The identity is checked again
        // afterwards because it may have changed during the wait.
        await this.#reconcile(entry).catch(() => {})
        if (this.#isPresent(entry)) await this.#load(entry).catch(() => {})
      }),
    )
  }

  async #read(entry: ProjectWorkspaceEntry) {
    const { sessionId } = entry
    const answer = await this.#request(entry, 'get', { sessionId })
    return answer == null ? null : parseProjectWorkspaceReply(answer, sessionId)
  }

  #request({ host }: ProjectWorkspaceEntry, method: ProjectMethod, params: object) {
    // For other hosts this is false, and spreading false adds nothing.
    const world = host.startsWith('cloud-') && { world: 'code' }
    return this.link.command(`sessions.project.${method}`, { ...params, ...world }, requestTimeoutMs, host)
  }

  /** Differs after a new sign-in, a change of relay and for a replaced cloud assistant. */
  #identity(host: string) {
    const { conn, cloudTargets } = this.link
    const generation = cloudTargets.get(host)?.identity.generation ?? null
    return JSON.stringify([this.link.accountName(), conn?.url ?? '', generation])
  }

  #isPresent = ({ identity, host }: ProjectWorkspaceEntry) => identity === this.#identity(host)

  #entryOf = (scope: ProjectScope) => this.#entry(this.projectHost(scope), scope.sessionId)

  #entry(host: string, sessionId: string) {
    if (!sessionId) throw new Error('Project workspace requires a host and session')
    const identity = this.#identity(host)
    // JSON keeps the three parts apart, whatever characters they contain.
    const key = JSON.stringify([identity, host, sessionId])
    const entry = this.#entries.get(key) ?? new ProjectWorkspaceEntry(identity, host, sessionId)
    this.#entries.set(key, entry)
    return entry
  }

  #notify(entry: ProjectWorkspaceEntry) {
    if (this.#isPresent(entry)) this.#listeners.tell()
  }
}
