import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { Computer } from '../computer/computer.ts'
import { Refusal } from '../computer/method.ts'
import { Asks } from './asks.ts'
import { BackgroundTasks } from './backgroundTasks.ts'
import { welcomeId } from './history/mainSession.ts'
import { startingSessions } from './history/sessions.ts'
import type { QueuedMessage } from './messageQueue.ts'
import type { SessionMessage } from './messages.ts'
import { greeting } from './replies/greeting.ts'
import { Run, Stopped } from './run.ts'
import { mainSessionId, Session, type SessionTraits, type SessionWorld } from './session.ts'
import { contextTokens, Turn } from './turn.ts'

const readingMs = 250
const titleCharacters = 24
const shortHistory = 8
const compactingMs = 2500
const summary =
  'This session is being continued from an earlier conversation that ran out of context. The user and the assistant went through the tasks above; all of them are done.'

/** Where a history was cut back, and for which turn. */
interface HistoryReset {
  revision: number
  runId: string
  cutIndex: number
  messageId?: string
}

interface TurnOptions {
  runId?: string
  /** Where the history is cut back before the message: an earlier one was written anew. */
  cutIndex?: number
}

/** How the assistant answers a message. */
export type Answer = (turn: Turn, text: string) => Promise<void>

/** The assistant of one computer, with all of its conversations. */
export class Assistant {
  readonly asks: Asks
  readonly tasks: BackgroundTasks
  /** Tools that the user allowed for good. */
  readonly allowedTools = new Set<string>()
  /** Told of each turn that begins, with the message that it begins with. */
  onStart: (session: Session, run: Run, message: SessionMessage) => void = () => {}
  readonly #sessions = new Map<string, Session>()

  constructor(
    readonly computer: Computer,
    private readonly answer: Answer,
  ) {
    this.asks = new Asks(computer)
    this.tasks = new BackgroundTasks(this)
    for (const traits of startingSessions(computer)) this.open(traits)
  }

  get sessions() {
    return [...this.#sessions.values()]
  }

  find(id: string) {
    return this.#sessions.get(id)
  }

  open(traits: SessionTraits) {
    const session = new Session(this.computer, traits)
    this.#sessions.set(session.id, session)
    return session
  }

  /** The conversation with this id; a first message opens it. */
  findOrOpen(id: string, world: SessionWorld, cwd = this.computer.homeDir) {
    return this.find(id) ?? this.open({ id, world, cwd, title: '' })
  }

  remove(session: Session) {
    void this.stop(session, true)
    this.#sessions.delete(session.id)
    this.computer.notify('__sessions__', { world: session.world, sessionId: session.id })
  }

  /** Puts the conversation aside, where it can still be read, and begins a new one in its place. */
  async startNewChat(session: Session) {
    await this.stop(session, true)
    const { world, title, cwd, messages } = session
    if (messages.length > 0)
      this.open({ id: `wsar-${randomUUID()}`, world, title, cwd, messages: [...messages] })
    session.startOver()
    const { revision } = session
    this.changed(session, { historyReset: { revision, runId: randomUUID(), cutIndex: 0 } })
  }

  /** Sums up what was said, so that the model has less to read; none when there is little to sum up. */
  async compact(session: Session) {
    if (session.run) throw new Refusal('还有一轮在运行，停下来再压缩')
    const tokensBefore = contextTokens(session)
    if (session.messages.length < shortHistory) return null
    await this.computer.clock.wait(compactingMs)
    session.append({
      id: randomUUID(),
      role: 'user',
      content: [{ type: 'text', text: summary }],
      createdAt: this.computer.clock.now(),
    })
    const { id } = session.messages.at(-1)!
    const compaction = { tokensBefore, tokensAfter: contextTokens(session) }
    session.change(id, { compaction })
    this.changed(session)
    return compaction
  }

  /** The welcome speaks the language of the phone that reads it first. */
  welcome(isChinese: boolean) {
    const session = this.find(mainSessionId)
    const message = session?.messages.find(({ id }) => id === welcomeId)
    const content = [{ type: 'text' as const, text: greeting(isChinese) }]
    if (!session || !message || isDeepStrictEqual(message.content, content)) return
    session.change(welcomeId, { content })
    this.changed(session)
  }

  /** Announces that phones should read a conversation again. */
  changed({ world, id, title, revision }: Session, more: { historyReset?: HistoryReset } = {}) {
    this.computer.notify('__sessions__', { world, sessionId: id, title, revision, ...more })
  }

  queueChanged(session: Session) {
    this.computer.notify('__queue__', { sessionId: session.id })
  }

  messageOf({ id, text, images, audio }: QueuedMessage): SessionMessage {
    return {
      id,
      role: 'user',
      content: [...(text ? [{ type: 'text' as const, text }] : []), ...images, ...(audio ? [audio] : [])],
      createdAt: this.computer.clock.now(),
      deliveryConsumed: true,
    }
  }

  /** Begins a turn with a message of the user. It goes on whether or not anybody follows it. */
  start(session: Session, prompt: SessionMessage, { runId = randomUUID(), cutIndex }: TurnOptions = {}) {
    const run = new Run(runId)
    session.run = run
    if (session.queue.isPaused) {
      session.queue.resume()
      this.queueChanged(session)
    }
    const reset = cutIndex !== undefined && { historyReset: cut(session, cutIndex, runId) }
    const place = session.messages.length
    const { storesLate, losesUnbegun, renames } = this.computer.account.plain
    const isAsked = session.asked.has(prompt.id)
    const message = isAsked && renames ? unmarked(prompt) : prompt
    const isLate = isAsked && (storesLate || losesUnbegun)
    if (!isLate) session.append(message)
    this.computer.notify('__run__', { kind: 'start', runId, sessionId: session.id, ...reset })
    this.changed(session, { ...reset })
    this.onStart(session, run, message)
    void this.#play(session, run, message, (hasBegun) => {
      if (isLate && (hasBegun || !losesUnbegun)) session.insertAt(place, message)
    })
    return run
  }

  /** Stops the turn that runs; what waits stays where it is, or goes on at once. */
  async stop(session: Session, holdQueue: boolean) {
    if (holdQueue && session.queue.items.length > 0) {
      session.queue.pause()
      this.queueChanged(session)
    }
    const { run } = session
    run?.stop()
    await run?.ended
  }

  /** Gives the next waiting message its turn, unless the queue is held. */
  drain(session: Session) {
    if (session.run || session.queue.isPaused) return
    const next = session.queue.next()
    if (!next) return
    this.start(session, this.messageOf(next))
    this.queueChanged(session)
  }

  /** `store` runs when the turn has nothing more to say, and hears whether it ever had. */
  async #play(session: Session, run: Run, prompt: SessionMessage, store: (hasBegun: boolean) => void) {
    const text = textOf(prompt)
    const turn = new Turn(this, session, run, isChinese(text))
    let hasBegun = false
    try {
      await turn.wait(readingMs + this.computer.account.plain.thinksMs)
      hasBegun = true
      if (prompt.deliveryConsumed)
        turn.emit({ type: 'delivery-consumed', id: prompt.id, message: { id: prompt.id } })
      turn.unanswered.push(text)
      while (turn.unanswered.length > 0) {
        await this.answer(turn, turn.unanswered.shift()!)
        turn.finish()
      }
      store(hasBegun)
      turn.emit({ type: 'done' })
    } catch (error) {
      store(hasBegun)
      if (error instanceof Stopped) this.#stopped(turn, run, prompt)
      else this.#failed(turn, prompt, error instanceof Error ? error.message : String(error))
    }
    session.run = undefined
    if (!session.title) session.title = titleOf(text)
    run.end()
    this.computer.notify('__run__', { kind: 'end', runId: run.id, sessionId: session.id })
    this.changed(session)
    this.drain(session)
  }

  #stopped(turn: Turn, run: Run, prompt: SessionMessage) {
    const { session } = turn
    turn.breakOff()
    session.change(prompt.id, { runOutcome: { aborted: true } })
    session.append({
      id: randomUUID(),
      role: 'user',
      content: [{ type: 'text', text: '[中断记录] 用户手动停止了这一轮。' }],
      createdAt: this.computer.clock.now(),
      runStop: { reason: 'user-stop' },
    })
    this.asks.interrupt(run.id)
    turn.emit({ type: 'aborted' })
  }

  #failed(turn: Turn, prompt: SessionMessage, reason: string) {
    const { session } = turn
    turn.breakOff(`⚠️ ${reason}`)
    session.change(prompt.id, { runOutcome: { error: reason } })
    if (session.queue.items.length > 0) {
      session.queue.pause(reason)
      this.queueChanged(session)
    }
    turn.emit({ type: 'error', message: reason })
    turn.emit({ type: 'done' })
  }
}

const unmarked = ({ deliveryConsumed: _, ...message }: SessionMessage): SessionMessage => message

function cut(session: Session, cutIndex: number, runId: string): HistoryReset {
  const messageId = session.messages[cutIndex]?.id
  session.cutAt(cutIndex)
  return { revision: session.revision, runId, cutIndex, ...(messageId && { messageId }) }
}

const textOf = ({ content }: SessionMessage) =>
  content
    .flatMap((part) => {
      if (part.type === 'text') return [part.text]
      return part.type === 'audio' ? [part.transcription?.text ?? ''] : []
    })
    .join('\n')

/** Texts without a letter of either kind count as Chinese. */
const isChinese = (text: string) => /\p{Script=Han}/u.test(text) || !/[a-z]/i.test(text)

const titleOf = (text: string) => {
  const characters = [...text.replace(/\s+/g, ' ').trim()]
  return characters.length > titleCharacters
    ? `${characters.slice(0, titleCharacters).join('')}…`
    : characters.join('')
}
