/*
 * Keeps the coding agent's sessions of one computer and runs turns in them. `start` fills the
 * session's single turn slot, stores the prompt and hands over to `#play`, which lets the answer
 * run and then copies the turn's texts into the transcript. While a turn runs, its events reach
 * followers through the turn itself; `messages` gets the agent's part when it is over. The methods
 * for the phone and the orders for the Mac both work on this state, so a turn begun by one can be
 * answered by the other.
 */
import { randomUUID } from 'node:crypto'
import type { Computer } from '../../computer/computer.ts'
import { filesOf } from '../../computer/files.ts'
import { Refusal } from '../../computer/method.ts'
import { ShapeError } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { answer } from './answers.ts'
import { ClaudeTurn, TurnStopped } from './ClaudeTurn.ts'
import { startingSessions } from './past.ts'
import type { ClaudeImage, ClaudeMessage, SessionTraits } from './session.ts'

export interface ClaudeSession extends SessionTraits {
  /**
   * Present just while a turn runs. It doubles as the lock that keeps a second turn out.
   */
  turn?: ClaudeTurn
}

interface Prompt {
  prompt: string
  images: ClaudeImage[]
  runId?: string
}

const titleCharacters = 24
const startingMs = 400

/** The coding agent that has its own app on a Mac, with its sessions. */
export class ClaudeSessions {
  readonly models = [
    { id: 'claude-opus-5-5', label: 'Opus 5.5' },
    { id: 'claude-sonnet-5-5', label: 'Sonnet 5.5' },
    { id: 'claude-haiku-5-5', label: 'Haiku 5.5' },
  ]
  readonly trusted: Set<string>
  readonly #sessions: ClaudeSession[]

  constructor(private readonly computer: Computer) {
    this.#sessions = startingSessions(computer)
    // Folders of past sessions count as trusted from the start; others have to be added.
    this.trusted = new Set(this.#sessions.map(({ cwd }) => cwd))
  }

  get list() {
    return this.#sessions.toSorted((a, b) => b.updatedAt - a.updatedAt)
  }

  find(id: string) {
    return this.#sessions.find((session) => session.id === id)
  }

  isResumable({ source, cwd }: SessionTraits) {
    // A session with a `source`, or one whose folder is gone, can be read but not continued.
    return source === undefined && filesOf(this.computer).isFolder(cwd)
  }

  /** A turn by any of its names. */
  turnOf(runId: string) {
    // Finds running turns only, because the slot is emptied at the end. A finished turn's id gives
    // undefined.
    return this.#sessions
      .map(({ turn }) => turn)
      .find((turn) => turn && [turn.id, turn.phoneId].includes(runId))
  }

  open(traits: Pick<SessionTraits, 'cwd' | 'model' | 'effort' | 'ultracode'>, title: string) {
    // Trust is not checked here; the caller does that first. The transcript stays empty until
    // `start` adds the prompt.
    const updatedAt = this.computer.clock.now()
    const session: ClaudeSession = {
      id: randomUUID(),
      title: shortened(title),
      ...traits,
      updatedAt,
      messages: [],
    }
    this.#sessions.push(session)
    return session
  }

  /** Begins a turn, which goes on whoever follows it. The promise fails when the agent does. */
  start(session: ClaudeSession, { prompt, images, runId }: Prompt) {
    // Both checks come before any change, so a refused start leaves the session as it was.
    if (session.turn) throw new Refusal('这个会话正在运行，请稍后再试')
    if (!this.isResumable(session)) throw new ShapeError(`the session ${session.id} can only be read`)
    const turn = new ClaudeTurn(runId, prompt, this.computer.clock)
    // Set before anything is awaited, so a second start in the same tick is refused too.
    session.turn = turn
    const message: ClaudeMessage = { id: randomUUID(), role: 'user', text: prompt }
    this.#keep(session, images.length > 0 ? { ...message, images } : message)
    this.computer.notify('__run__', { kind: 'start', runId: turn.id, sessionId: session.id })
    // `#play` runs up to its first wait before this returns. Whoever follows the turn right away
    // therefore misses no event.
    return { turn, done: this.#play(session, turn) }
  }

  async #play(session: ClaudeSession, turn: ClaudeTurn) {
    let end: Partial<ClaudeMessage> | undefined
    try {
      await turn.wait(startingMs)
      turn.begin()
      await answer(turn)
    } catch (error) {
      // Being stopped is a regular end and lets `done` resolve. Other errors go into the
      // transcript and are thrown on, so `done` rejects.
      if (error instanceof TurnStopped) end = { kind: 'interrupted' }
      else {
        end = { kind: 'run-error', text: error instanceof Error ? error.message : String(error) }
        throw error
      }
    } finally {
      // What was said before a stop or a failure is kept as well, with the entry about the end
      // after it.
      const said = [...turn.texts.map((text) => ({ text })), ...(end ? [end] : [])]
      for (const entry of said)
        this.#keep(session, { id: randomUUID(), role: 'assistant', text: '', ...entry })
      // The slot is freed before `ended` resolves, so whoever waited for the end can start the
      // next turn.
      delete session.turn
      turn.end()
      this.computer.notify('__run__', { kind: 'end', runId: turn.id, sessionId: session.id })
    }
  }

  #keep(session: ClaudeSession, message: ClaudeMessage) {
    // A new array instead of a push: a list of messages handed out earlier doesn't change.
    session.messages = [...session.messages, message]
    session.updatedAt = this.computer.clock.now()
  }
}

function shortened(title: string) {
  // Spreading splits by code point, so no surrogate pair is cut in half. A title of 30 characters
  // becomes the first 24 and an ellipsis.
  const characters = [...title.replace(/\s+/g, ' ').trim()]
  return characters.length > titleCharacters ? `${characters.slice(0, titleCharacters).join('')}…` : title
}

export const hasClaude = ({ platform, client }: Computer) => platform === 'darwin' && client === 'desktop'

export const claudeOf = stateOf((computer: Computer) => new ClaudeSessions(computer))

/** Follows a turn of such a session; nothing for a session that isn't one. */
export const claudeTurnOf = (computer: Computer, sessionId: string) =>
  hasClaude(computer) ? claudeOf(computer).find(sessionId)?.turn : undefined
