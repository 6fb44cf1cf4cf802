/*
 * Plays the service's end of one phone call. What the phone sends goes through `take` to the ear,
 * mouth, eye or task book; what the user says goes through `hear`, is turned into a wish, and
 * leaves as speech or as a tool call. The answers to tool calls come back through `take` and are
 * spoken. `isOver` binds it together: once it is set, `send` drops what it is given, and the steps
 * that follow a wait check it before they go on.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import type { Clock } from '../../core/clock.ts'
import { ShapeError } from '../../core/shape.ts'
import { answerTo, type Wish } from './conversation.ts'
import { Ear } from './Ear.ts'
import { Eye } from './Eye.ts'
import { Mouth } from './Mouth.ts'
import type { PhoneMessage, PhoneMessages } from './phoneMessages.ts'
import type { CallService } from './state.ts'
import { TaskBook } from './TaskBook.ts'
import { pitchOf } from './voices.ts'

const connectMs = 350
const lookUpMs = 250
/**
 * Paces the recogniser: three characters take 3 × 140 = 420 ms before they show up as a partial
 * text.
 */
const syllableMs = 140

export type ServiceMessage = { t: string } & Record<string, unknown>

export interface Heard {
  text: string
  /** What the service later takes the words for. */
  revised?: string | undefined
  /** What it makes of them; it finds out by itself when nothing is given. */
  wish?: Wish | undefined
}

/** One call, from the speech service's side: it listens, speaks, looks and hands requests on. */
export class SpeechCall {
  readonly startedAt: number
  readonly send: (message: ServiceMessage) => void
  readonly ear: Ear
  readonly eye = new Eye()
  readonly mouth: Mouth
  readonly tasks: TaskBook
  readonly diagnostics: string[] = []
  readonly heard: string[] = []
  isReady = false
  isOver = false
  #turn = 0
  #demoLine = 0

  constructor(
    readonly account: Account,
    readonly setup: PhoneMessages['start'],
    readonly service: CallService,
    transmit: (message: ServiceMessage) => void,
    private readonly clock: Clock,
  ) {
    this.startedAt = clock.now()
    // The mouth gets this same function, so the end of the call mutes it as well. Whatever the
    // phone must still hear has to be sent before `isOver` is set.
    this.send = (message) => {
      if (!this.isOver) transmit(message)
    }
    this.mouth = new Mouth(this.send, pitchOf(setup.voice), clock)
    // Set before anything can be said, since the mouth reads its format anew for each piece of
    // sound.
    this.mouth.format = service.sound
    this.tasks = new TaskBook(service.features)
    this.ear = new Ear((on) => this.#notice(on))
  }

  /**
   * The call may end during the wait, hence the check after it. A silent service stops there too,
   * so `isReady` stays false and the microphone is ignored for the whole call.
   */
  async begin() {
    const { features, isSilent, greeting } = this.service
    await this.clock.wait(connectMs)
    if (this.isOver || isSilent) return
    this.isReady = true
    this.send({ t: 'ready', features })
    this.#offerVideo()
    if (greeting) this.mouth.say({ text: greeting })
  }

  #offerVideo() {
    const { video } = this.setup
    if (!video || this.service.video === 'silent') return
    if (this.service.video === 'refused') return this.send({ t: 'videoError', message: '' })
    const { codec: wanted } = this.service
    // The service's own choice counts only if the phone offers it; else the phone's first codec is
    // taken, so the list mustn't be empty. With jpeg wanted and offered, the phone is told 1 frame
    // a second; with another codec, 10.
    const codec = wanted && video.codecs.includes(wanted) ? wanted : video.codecs[0]!
    this.eye.expect(codec)
    this.send({ t: 'videoReady', codec, width: 640, height: 480, fps: codec === 'jpeg' ? 1 : 10 })
  }

  /**
   * `start` is left out of the type because its fields came in through the constructor. A message
   * that doesn't fit throws a `ShapeError` to the caller.
   */
  take(message: Exclude<PhoneMessage, { t: 'start' }>) {
    const { tasks, mouth } = this
    switch (message.t) {
      case 'audio':
        return this.ear.hear(message.fields.d)
      case 'sinkIdle':
        // `pieces` counts over the whole call, so only the time before the first piece is refused.
        // A later `sinkIdle` that nobody waits for does nothing.
        if (mouth.pieces === 0) throw new ShapeError('sinkIdle came before any sound')
        return mouth.playedAll()
      case 'diag':
        return void this.diagnostics.push(message.fields.event)
      case 'taskAccepted':
        return tasks.accept(message.fields)
      case 'taskDelivery':
        return tasks.deliver(message.fields)
      case 'taskWaiting':
        return tasks.wait(message.fields.callId)
      case 'ledger':
        return tasks.setLedger(message.fields.entries)
      case 'toolResult':
        return this.#tellResult(message.fields)
      case 'announce':
        return this.#announce(message.fields)
      case 'videoState':
        return this.eye.open(message.fields.enabled)
      case 'videoFrame':
        return this.eye.see(message.fields)
      case 'stop':
        return this.end()
    }
  }

  /** The user says something: the words are understood bit by bit, as a recogniser does. */
  async hear({ text, revised, wish }: Heard) {
    const turnId = `user-${++this.#turn}`
    this.send({ t: 'userSpeaking', on: true })
    if (this.mouth.isSpeaking) this.barge()
    // Spreading splits by code points, so a partial text never ends in half a surrogate pair.
    const characters = [...text]
    // Seven characters give partials of 3 and 6, and the full text follows 280 ms after the last
    // one. Up to three characters give no partial at all, as `end` must stay below the length.
    for (let end = 3; end < characters.length && !this.isOver; end += 3) {
      await this.clock.wait(3 * syllableMs)
      this.send({ t: 'asr', text: characters.slice(0, end).join(''), final: false, turnId })
    }
    await this.clock.wait(2 * syllableMs)
    if (this.isOver) return
    this.send({ t: 'asr', text, final: true, turnId })
    this.send({ t: 'userSpeaking', on: false })
    this.heard.push(revised ?? text)
    if (revised) this.send({ t: 'asrRevision', turnId, text: revised })
    await this.clock.wait(lookUpMs)
    if (!this.isOver) this.#answer(wish ?? answerTo(revised ?? text, this.tasks))
  }

  /**
   * One wish may both speak and call a tool. Hanging up is left to `spoken`, which the mouth calls
   * only when nobody interrupted: a user who talks over the farewell keeps the call open.
   */
  #answer(wish: Wish) {
    if (wish.say) this.mouth.say({ text: wish.say, spoken: wish.hangUp ? () => this.hangUp() : undefined })
    if (wish.ask !== undefined) this.callTool('ask_colleague', { question: wish.ask, task: wish.task })
    if (wish.withdraw !== undefined)
      this.callTool('withdraw_task', { task: wish.task, message: wish.withdraw })
  }

  /** `given` may be a text that is no JSON, which a speech model writes at times. */
  callTool(name: string, given: string | Record<string, unknown>) {
    const callId = `tool-${randomUUID()}`
    // Entered in the book before it is sent, so that the phone's reply finds the call. In the JSON
    // a `task` that is undefined disappears.
    this.tasks.ask(callId, name, given)
    const text = typeof given === 'string' ? given : JSON.stringify(given)
    this.send({ t: 'tool', name, callId, arguments: text })
    return callId
  }

  #tellResult(result: PhoneMessages['toolResult']) {
    const { callId, status, text } = result
    // Throws on an unknown or already answered call, and then neither the `ack` nor the speech
    // follows.
    const task = this.tasks.answer(result)
    this.send({ t: 'ack', callId, ...(task && { task }) })
    // What was done along with another task is told with that one.
    if (status !== 'covered') this.mouth.say({ text, task })
  }

  #announce(news: PhoneMessages['announce']) {
    this.tasks.announce(news)
    this.mouth.say({ text: news.text, task: news.task })
  }

  barge(playbackOnly = false) {
    this.send({ t: 'barge', ...(playbackOnly && { playbackOnly }) })
    this.mouth.interrupt()
  }

  /** Somebody really speaks into the microphone. Nobody here understands them, so a part in a small play is taken. */
  #notice(on: boolean) {
    if (!this.service.playsAlong || !this.isReady) return
    if (on) {
      this.send({ t: 'userSpeaking', on })
      if (this.mouth.isSpeaking) this.barge()
      return
    }
    // The counter goes round: with three lines, the fourth remark is the first line again. Without
    // lines the index is NaN, `text` is undefined and nothing is heard.
    const text = this.service.lines[this.#demoLine++ % this.service.lines.length]
    if (text) void this.hear({ text })
  }

  /** The service ends the call. */
  hangUp(how: 'ended' | 'closed' = 'ended') {
    if (this.isOver) return
    // Has to come before `end`, after which `send` lets nothing through.
    this.send({ t: how })
    this.end()
  }

  /** From now on the service neither says nor does anything. */
  end() {
    this.isOver = true
    this.mouth.silence()
  }
}
