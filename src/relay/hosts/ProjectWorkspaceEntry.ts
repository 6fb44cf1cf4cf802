import type { ProjectFolder, ProjectWorkspaceReply } from '#shared/hosts/projectWorkspace.ts'

type ProjectPhase =
  | 'idle'
  | 'loading'
  | 'saved'
  /** The session has no project folders. */
  | 'missing'
  | 'error'
  | 'saving'
  /** Nobody knows whether the host carried out the save. */
  | 'unknown'

export interface ProjectWorkspaceState {
  phase: ProjectPhase
  snapshot?: ProjectWorkspaceReply
  /** The save under way, or the one whose outcome is unknown. */
  requestId?: string
  error?: string
}

export interface ProjectWorkspaceSaveRequest {
  sessionId: string
  /** New for every save; a repeated save keeps it, so that it counts once. */
  requestId: string
  /** What the edit started from. */
  expectedRevision: number
  expectedGeneration?: string
  folders: readonly ProjectFolder[]
  /** The session has no folders yet. */
  create?: { cwd: string }
}

/** What is known of one session's project folders, and which news of them may be believed. */
export class ProjectWorkspaceEntry {
  state: ProjectWorkspaceState = { phase: 'idle' }
  /** Moves with every load, every save and every accepted piece of news. */
  generation = 0
  pendingInput: ProjectWorkspaceSaveRequest | undefined
  recovery: Promise<ProjectWorkspaceReply | null> | undefined
  #sessionRevision: number | undefined
  /** Storage that was replaced: late answers from it would bring old folders back. */
  readonly #retiredGenerations = new Set<string>()

  constructor(
    readonly identity: string,
    readonly host: string,
    readonly sessionId: string,
  ) {}

  get snapshot() {
    return this.state.snapshot
  }

  /** A save is under way or its outcome unknown. */
  get isUnsettled() {
    return this.state.phase === 'saving' || this.state.phase === 'unknown'
  }

  #set(phase: ProjectPhase, error?: string, snapshot = this.snapshot) {
    const requestId = this.pendingInput?.requestId
    this.state = {
      phase,
      ...(snapshot && { snapshot }),
      ...(requestId !== undefined && { requestId }),
      ...(error !== undefined && { error }),
    }
  }

  /** Takes the folders unless newer ones are known; false when they were refused. */
  accept(reply: ProjectWorkspaceReply): boolean {
    const { storageGeneration, sessionRevision, workspace } = reply
    const shown = this.snapshot
    const known = this.#sessionRevision
    if (storageGeneration !== undefined && this.#retiredGenerations.has(storageGeneration)) return false
    if (sessionRevision !== undefined && known !== undefined && sessionRevision < known) return false
    const isReplaced = shown?.storageGeneration !== undefined && shown.storageGeneration !== storageGeneration
    if (isReplaced) {
      if (storageGeneration === undefined || sessionRevision === undefined || sessionRevision === known) {
        return false
      }
      this.#retire(shown.storageGeneration)
      this.pendingInput = undefined
    } else if (shown) {
      if (workspace.id !== shown.workspace.id || workspace.revision < shown.workspace.revision) return false
    }
    this.#sessionRevision = sessionRevision ?? known
    if (isReplaced) this.#set('saved', undefined, reply)
    else this.#set(this.isUnsettled ? this.state.phase : 'saved', this.state.error, reply)
    return true
  }

  #retire(generation: string | undefined) {
    if (generation !== undefined) this.#retiredGenerations.add(generation)
  }

  /** The host has no folders for the session (any more). */
  missing() {
    this.#retire(this.snapshot?.storageGeneration)
    this.#retire(this.pendingInput?.expectedGeneration)
    this.pendingInput = undefined
    this.state = { phase: 'missing' }
  }

  loading() {
    this.generation++
    if (!this.snapshot && !this.isUnsettled) this.#set('loading', this.state.error)
  }

  loaded(reply: ProjectWorkspaceReply | null) {
    if (reply) this.accept(reply)
    else if (!this.pendingInput?.create) this.missing()
    if (!this.isUnsettled) this.#set(this.snapshot ? 'saved' : 'missing')
  }

  loadFailed(error: string) {
    if (!this.isUnsettled) this.#set('error', error)
  }

  saving(request: ProjectWorkspaceSaveRequest) {
    this.generation++
    this.pendingInput = request
    this.#set('saving')
  }

  saved(receipt: ProjectWorkspaceReply) {
    this.accept(receipt)
    this.pendingInput = undefined
    this.#set(this.snapshot ? 'saved' : 'missing')
  }

  /** The host didn't take the save, for certain. */
  refused(error: string) {
    this.pendingInput = undefined
    this.#set('error', error)
  }

  /** The host may have taken the save; it stays until that is known. */
  unresolved(error: string) {
    this.#set('unknown', error)
  }

  failed(error: string) {
    this.#set(this.state.phase, error)
  }
}
