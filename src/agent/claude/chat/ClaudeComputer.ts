/*
 * Turns what a chat needs into calls to one fixed device. Plain questions go through `#ask`, and
 * their replies are checked by a reader function or by hand where their content matters. Creating,
 * running and following a turn take a listener for its events and are wrapped in `whileThere`, as
 * is the answer to a permission request. `ClaudeConversation` checks `isThere` before it asks, and
 * looks again on `onBack`.
 */
import type { Clock } from '#platform/clock.ts'
import { type Computer, type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'
import {
  type ClaudeImage,
  type ClaudeRuntime,
  claudePermissionMode,
  readClaudeModels,
  readClaudeSession,
  readClaudeSessions,
  readClaudeTranscript,
} from '../claudeSession.ts'

export type ClaudeController = ComputerController &
  Pick<
    MultiNodeController,
    'abortClaude' | 'answerClaudePermission' | 'createClaude' | 'runClaude' | 'subscribeOn' | 'watchHost'
  >

interface ClaudePrompt {
  prompt: string
  images: readonly ClaudeImage[]
  /** What the phone calls the turn. */
  runId: string
}

/**
 * Events are passed on unread, so whoever listens has to check their form.
 */
type OnEvent = (event: unknown) => void

/** What a chat asks of the computer that has its session, whichever is selected. */
export class ClaudeComputer {
  readonly #computer: Computer

  constructor(
    private readonly ctl: ClaudeController,
    readonly device: string,
    clock: Clock,
  ) {
    this.#computer = computerOf(ctl, device, undefined, clock)
  }

  get isThere() {
    return this.#computer.isThere
  }

  get onBack() {
    return this.#computer.onBack
  }

  /** Calls back when a turn of the session starts, whoever began it. */
  onTurn = (isSession: (id: unknown) => boolean, listener: () => void) =>
    this.ctl.watchHost(this.device, {
      // Only starts are reported. The caller compares the id at that moment, so a chat whose
      // session is made later needs no new subscription.
      run: ({ kind, sessionId }) => {
        if (kind === 'start' && isSession(sessionId)) listener()
      },
    })

  async transcript(id: string) {
    const transcript = readClaudeTranscript(await this.#ask('claude.sessions.get', { id }))
    // An unreadable reply is a failure, not an empty transcript; otherwise the chat would show a
    // session without messages.
    if (!transcript) throw new Error('电脑的回复看不懂')
    return transcript
  }

  sessions = async () => readClaudeSessions(await this.#ask('claude.sessions.list'))

  models = async () => readClaudeModels(await this.#ask('claude.models.list'))

  async trusts(cwd: string) {
    const reply = await this.#ask('claude.workspace.trust.get', { cwd })
    // Anything but a record with exactly `true` counts as not trusted, including a missing field
    // or the string 'true'.
    return isRecord(reply) && reply.trusted === true
  }

  trust = (cwd: string) => this.#ask('claude.workspace.trust.set', { cwd })

  /** The new session; nothing when the computer doesn't say which it is. */
  async create(
    cwd: string,
    prompt: ClaudePrompt,
    { model, effort, ultracode }: ClaudeRuntime,
    onEvent: OnEvent,
  ) {
    // An unset model or effort is left out altogether, while `ultracode` is passed as it is. With
    // a model, no effort and `ultracode` false, the params have `model` and `ultracode` but no
    // `effort`.
    const params = {
      cwd,
      ...prompt,
      permissionMode: claudePermissionMode,
      ...(model && { model }),
      ...(effort && { effort }),
      ultracode,
    }
    // Resolves when the call ends, while `onEvent` may have reported parts of the turn before. A
    // caller that gets nothing must not send the prompt again, since the turn has run.
    return readClaudeSession(
      await this.#computer.whileThere(this.ctl.createClaude(this.device, params, onEvent)),
    )
  }

  run(sessionId: string, cwd: string, prompt: ClaudePrompt, onEvent: OnEvent) {
    // Model and effort aren't sent here; they are given only when a session is created.
    const params = { sessionId, cwd, ...prompt, permissionMode: claudePermissionMode }
    return this.#computer.whileThere(this.ctl.runClaude(this.device, params, onEvent))
  }

  /** Ends with the turn that runs there; at once when none does. */
  follow = (sessionId: string, onEvent: OnEvent) =>
    this.#computer.whileThere(this.ctl.subscribeOn(this.device, sessionId, onEvent))

  /**
   * `runId` names the turn and `requestId` the request within it. `denyMessage` also carries the
   * answers to questions, which arrive with `allow` false.
   */
  answer = (runId: string, requestId: string, allow: boolean, denyMessage?: string) =>
    this.#computer.whileThere(
      this.ctl.answerClaudePermission(this.device, runId, requestId, allow, denyMessage),
    )

  /**
   * Goes straight to the controller, without the `whileThere` that wraps the calls above.
   */
  stop = (runId: string) => this.ctl.abortClaude(this.device, runId)

  #ask = (method: string, params?: object) => this.#computer.command(method, params)
}
