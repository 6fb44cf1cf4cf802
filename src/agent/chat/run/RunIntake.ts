import type { OpenAsks } from '#attention/answer/asks.ts'
import { readPermissionRequest, readQuestionRequest } from '#attention/answer/readAsks.ts'
import { tr } from '#i18n/locale.ts'
import type { AgentStreamEvent } from '#shared/transcript/liveRun.ts'
import type { SessionMessage } from '#shared/transcript/sessionMessages.ts'
import { spliceUserInserted } from '../transcript/spliceUserInserted.ts'
import type { TranscriptStore } from '../transcript/TranscriptStore.ts'
import type { RunOwner, RunStore } from './RunStore.ts'
import type { RunSpeedTracker } from './speedMeter.ts'
import {
  type AskEvent,
  type ConversationEvent,
  isRunEnd,
  isRunProgressEvent,
  readStreamEvent,
} from './streamEvents.ts'

/** Runs the action with the next picture that the screen draws; the answer cancels it. */
export type NextFrame = (action: () => void) => () => void

/** What others want to hear of a run. */
interface RunNews {
  /** The computer works on it. */
  progress(): void
  /** A message that was handed to it has been read. */
  messageRead(id: string): void
  /** The assistant has finished a message, or says why its answer breaks off. */
  replied(text: string): void
  /** The assistant waits for an answer. */
  asked(ask: OpenAsks): void
}

interface IntakeParts {
  run: RunStore
  transcript: TranscriptStore
  speed: Pick<RunSpeedTracker, 'attach' | 'feed'>
  news: RunNews
  nextFrame: NextFrame
}

/**
 * Takes in the events of one run, whether it began on this phone or is only followed. They are folded once for
 * each picture that the screen draws, and dropped as soon as the run is somebody else's.
 */
export class RunIntake {
  /** The computer has the message that began the turn, for the assistant has begun. */
  hasMessage = false
  /** Why the computer ended the run, in its own words; empty when somebody stopped it. */
  failure: string | undefined
  #batch: AgentStreamEvent[] = []
  #cancelFrame: (() => void) | undefined

  constructor(
    private readonly parts: IntakeParts,
    readonly owner: RunOwner,
    /** The message that began the run, when it was sent from here. */
    private readonly promptId?: string,
  ) {
    parts.speed.attach(owner.runId)
  }

  get isWanted() {
    return this.parts.run.owns(this.owner)
  }

  /** Reads an event; the answer is one that is left to whoever began the run. */
  take(value: unknown): ConversationEvent | undefined {
    this.parts.run.hear(this.owner)
    const event = readStreamEvent(value)
    const isProgress = isRunProgressEvent(value)
    if (isProgress && !isRunEnd(value)) this.hasMessage = true
    if (isProgress && this.isWanted) this.parts.news.progress()
    if (!event) return undefined
    switch (event.type) {
      case 'queued':
      case 'inserted':
        // What became of the message counts even when the user has stopped the run meanwhile.
        return event
      case 'error':
        this.failure = event.message
        break
      case 'aborted':
        this.failure ??= ''
        break
      case 'done':
        // Where the call itself fails, a notice tells it.
        if (this.failure && this.hasMessage && this.isWanted) this.parts.news.replied(tr(this.failure))
        break
      case 'ask-ping':
      case 'ask-answered':
      case 'permission-ask':
      case 'question-ask':
        if (this.isWanted) this.#handleAskEvent(event)
        return undefined
    }
    if (!this.isWanted || this.#revisesTranscript(event)) return undefined
    if (event.type === 'message-stop' && event.message.role === 'assistant')
      this.parts.news.replied(wholeText(event.message))
    this.parts.speed.feed(event)
    this.#batch.push(event)
    this.#cancelFrame ??= this.parts.nextFrame(() => this.flush())
    return undefined
  }

  /** Shows what came since the last picture. */
  flush() {
    this.#cancelFrame?.()
    this.#cancelFrame = undefined
    const events = this.#batch
    this.#batch = []
    if (this.isWanted) this.parts.run.take(events)
  }

  #handleAskEvent(event: AskEvent) {
    const { run, news } = this.parts
    if (event.type === 'permission-ask') {
      news.asked({
        permission: { permissionId: event.permissionId, request: readPermissionRequest(event.request) },
      })
    } else if (event.type === 'question-ask') {
      news.asked({ question: { questionId: event.questionId, request: readQuestionRequest(event.request) } })
    } else if (event.type === 'ask-answered') {
      const id = event.permissionId ?? event.questionId
      if (id) run.askAnswered(id)
    }
  }

  /** Lets messages of the user find their place; true when nothing is left to show of the event. */
  #revisesTranscript(event: AgentStreamEvent) {
    const { transcript, news, nextFrame } = this.parts
    if (event.type === 'user-inserted' || event.type === 'delivery-consumed') {
      const { message } = event
      if (!('deliveryUnread' in message && message.deliveryUnread))
        nextFrame(() => news.messageRead(message.id))
    }
    if (event.type === 'delivery-prepared' || event.type === 'delivery-consumed') {
      const isKnown = transcript.has(event.message.id)
      transcript.revise((messages) => applyDeliveryEvent(messages, event))
      return event.type === 'delivery-prepared' && isKnown && !event.message.insertedMidRun
    }
    if (event.type === 'user-inserted' && !transcript.has(event.message.id)) {
      transcript.revise((messages) => spliceUserInserted(messages, event, this.promptId) ?? messages)
    }
    return false
  }
}

const wholeText = ({ content }: SessionMessage) =>
  content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n')

/** Notes on a message of the user whether the running turn has read it. */
export function applyDeliveryEvent(
  messages: readonly SessionMessage[],
  event: Extract<AgentStreamEvent, { type: 'delivery-prepared' | 'delivery-consumed' }>,
): readonly SessionMessage[] {
  const deliveryConsumed = event.type === 'delivery-consumed'
  const delivered = messages.find(({ id }) => id === event.message.id)
  if (!delivered || (!deliveryConsumed && delivered.deliveryConsumed)) return messages
  const noted = { ...delivered, deliveryUnread: !deliveryConsumed, deliveryConsumed }
  return messages.map((message) => (message === delivered ? noted : message))
}
