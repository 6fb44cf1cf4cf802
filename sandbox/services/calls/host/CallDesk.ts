import type { Assistant } from '../../../assistant/assistant.ts'
import { assistantOf } from '../../../assistant/assistantOf.ts'
import type { RunEvent } from '../../../assistant/events.ts'
import type { Run } from '../../../assistant/run.ts'
import type { Session } from '../../../assistant/session.ts'
import type { Computer } from '../../../computer/computer.ts'
import { type Call, Refusal } from '../../../computer/method.ts'
import { stateOf } from '../../../core/stateOf.ts'

interface CallTask {
  runId: string
  session: Session
  prompt: string
  /** Names the message for as long as it exists; a task that goes the old way has none. */
  deliveryId?: string | undefined
}

export interface Lease {
  sessionId: string
  delivery: boolean
  isSaving: boolean
  beats: number
}

/** What one turn reads of a call's messages, and what it answers. */
interface Reading {
  session: Session
  ids: string[]
  answer: string
  hasFailed: boolean
  /** The turn began with a call's message. */
  isCalls: boolean
  /** Tells the phone that follows the turn itself. */
  tell?: Call['emit']
}

const mark = { callDelivery: 1 } as const
const longestNews = 20_000

export const isDeliveryId = (id: string) => id.length <= 200 && /^call:[^:]+:.+$/s.test(id)

/** Takes the messages of voice calls in, and tells the phones what becomes of them. */
export class CallDesk {
  readonly leases = new Map<string, Lease>()
  /** How long a message lies there before somebody reads it. */
  unreadMs = 200
  /** What happens to a message that comes while a turn runs; else that depends on whose turn it is. */
  whenBusy: 'fold' | 'queue' | undefined
  /** How long it takes to say whether a message could be taken back, in real time. */
  withdrawMs = 0
  readonly #waiting = new Map<
    string,
    { deliveryId?: string | undefined; leave(why: 'aborted' | 'withdrawn'): void }
  >()
  readonly #readings = new WeakMap<Run, Reading>()

  constructor(
    private readonly computer: Computer,
    private readonly assistant: Assistant,
  ) {
    assistant.onStart = (session, run, { id }) => {
      if (isDeliveryId(id)) this.#follow(session, run).isCalls = true
    }
  }

  /** Carries a task out, or leaves it with the turn that runs. */
  async take(task: CallTask, call: Call, lean: boolean) {
    const { session, prompt, deliveryId } = task
    const why = await this.#waitForTurn(task, call)
    if (why === 'withdrawn') {
      call.emit({ type: 'delivery-withdrawn', id: deliveryId })
      return { ok: true, ...mark, deliveryWithdrawn: deliveryId }
    }
    if (why === 'aborted') {
      call.emit({ type: 'aborted' })
      return { ok: true, outcome: 'cancelled' }
    }
    if (session.run) return this.#leave(session, session.run, deliveryId!, prompt, call)

    const message = this.assistant.messageOf({ id: deliveryId ?? task.runId, text: prompt, images: [] })
    const run = this.assistant.start(session, message, { runId: task.runId })
    const reading = this.#follow(session, run)
    if (deliveryId) reading.tell = call.emit
    await run.follow((event) => call.emit({ ...event }), lean)
    const requeued = this.#unread(session)
    if (!deliveryId) return { ok: true }
    return { ok: true, ...mark, callIds: reading.ids, ...(requeued.length > 0 && { requeued }) }
  }

  /** A delivered message is only looked at after a moment; any other one waits for the end of the turn that runs. */
  async #waitForTurn({ runId, session, deliveryId }: CallTask, { emit }: Call) {
    let leave: (why: 'aborted' | 'withdrawn') => void = () => {}
    const left = new Promise<'aborted' | 'withdrawn'>((resolve) => {
      leave = resolve
    })
    this.#waiting.set(runId, { deliveryId, leave })
    try {
      if (deliveryId) return await Promise.race([left, this.computer.clock.wait(this.unreadMs)])
      if (session.run) emit({ type: 'call-waiting' })
      while (session.run) {
        const why = await Promise.race([left, session.run.ended])
        if (why) return why
      }
    } finally {
      this.#waiting.delete(runId)
    }
  }

  #leave(session: Session, run: Run, id: string, text: string, { emit }: Call) {
    const reading = this.#follow(session, run)
    const folds = this.whenBusy ? this.whenBusy === 'fold' : reading.isCalls
    const ahead = session.queue.items.length + 1
    session.queue.add({ id, text, images: [], ...(folds && { offered: true }) })
    this.assistant.queueChanged(session)
    emit(folds ? { type: 'inserted', id, ...mark } : { type: 'queued', id, ahead, ...mark })
    return {
      ok: true,
      ...mark,
      outcome: folds ? 'inserted' : 'queued',
      messageId: id,
      ...(!folds && { ahead }),
    }
  }

  /** The phone gives a task up that hasn't begun. */
  abort(runId: string) {
    this.#waiting.get(runId)?.leave('aborted')
  }

  async withdraw(session: Session, id: string) {
    if (this.withdrawMs > 0) await new Promise((resolve) => setTimeout(resolve, this.withdrawMs))
    const message = session.messages.find((candidate) => candidate.id === id)
    if (message) return message.deliveryWithdrawn ? 'withdrawn' : 'read'
    const waiting = [...this.#waiting.values()].find(({ deliveryId }) => deliveryId === id)
    const queued = session.queue.find(id)
    if (!waiting && !queued) return 'unknown'
    waiting?.leave('withdrawn')
    if (queued) {
      session.queue.remove(id)
      this.assistant.queueChanged(session)
      session.append({ ...this.assistant.messageOf(queued), deliveryWithdrawn: true })
      this.assistant.changed(session)
    }
    return 'withdrawn'
  }

  /** A result that comes by itself. */
  announce(sessionId: string, key: string, text: string, outcome: 'done' | 'failed', callIds: string[] = []) {
    this.computer.notify('__call__', {
      type: 'call-announce',
      sessionId,
      key,
      text: text.slice(0, longestNews),
      outcome,
      ...(callIds.length > 0 && { callIds }),
    })
  }

  #follow(session: Session, run: Run) {
    const known = this.#readings.get(run)
    if (known) return known
    const reading: Reading = { session, ids: [], answer: '', hasFailed: false, isCalls: false }
    this.#readings.set(run, reading)
    void run.follow((event) => this.#hear(reading, event), true).then(() => this.#end(reading))
    return reading
  }

  #hear(reading: Reading, event: RunEvent) {
    if (event.type === 'delivery-consumed') this.#read(reading, event.message.id, true)
    if (event.type === 'user-inserted') this.#read(reading, event.message.id, false)
    if (event.type === 'aborted' || event.type === 'error') reading.hasFailed = true
    if (event.type === 'message-stop' && event.message.content.every(({ type }) => type !== 'tool_use'))
      reading.answer = event.message.content
        .flatMap((part) => (part.type === 'text' ? [part.text] : []))
        .join('\n')
  }

  #read({ session, ids, tell }: Reading, id: string, isOwn: boolean) {
    if (!isDeliveryId(id)) return
    ids.push(id)
    tell?.({ type: 'call-read', ids: [id], ...mark })
    this.computer.notify('__call__', {
      type: 'call-read',
      sessionId: session.id,
      callIds: [id],
      ...(isOwn && { own: true }),
    })
  }

  #end({ session, ids, answer, hasFailed, tell }: Reading) {
    const requeued = this.#unread(session)
    if (requeued.length > 0)
      this.computer.notify('__call__', { type: 'call-read', sessionId: session.id, callIds: [], requeued })
    const [key, ...others] = ids
    if (!key || tell) return
    const text = answer || (hasFailed ? '这一轮被中断了' : '办完了')
    this.announce(session.id, key, text, hasFailed ? 'failed' : 'done', others)
  }

  /** Messages that a turn was to read before it broke off. */
  #unread = ({ queue, run }: Session) => (run ? [] : queue.items.map(({ id }) => id).filter(isDeliveryId))
}

export const callDeskOf = stateOf((computer: Computer) => new CallDesk(computer, assistantOf(computer)))

export function sessionOf(computer: Computer, id: string) {
  const session = assistantOf(computer).find(id)
  if (!session) throw new Refusal('会话不存在')
  return session
}
