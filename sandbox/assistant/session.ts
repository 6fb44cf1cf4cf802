import { randomUUID } from 'node:crypto'
import type { Computer } from '../computer/computer.ts'
import { codeModel, raiseRevision, revisionOf, workspaceModel } from '../services/models/sessionModels.ts'
import type { FusionModel, FusionTurn } from './events.ts'
import { MessageQueue } from './messageQueue.ts'
import type { SessionMessage, SessionMessagePart, TodoItem } from './messages.ts'
import type { Run } from './run.ts'

export type SessionWorld = 'code' | 'workspace'
export const mainSessionId = 'workspace-main'

/** An entry that was moved out of the transcript. */
interface ArchivedEntry {
  id?: string
  ts: number
  role: string
  text: string
  content?: SessionMessagePart[]
  kind?: string
}

/** How several models agreed on an answer. */
interface StoredDeliberation {
  createdAt: number
  models: FusionModel[]
  maxRounds: number
  turns: FusionTurn[]
  consults: { round: number; question: string }[]
  status: string
  consensus: string
  rounds: number
}

interface FusionChoice {
  models: { providerId?: string; model: string; label?: string }[]
  maxRounds: number
}

export interface SessionTraits {
  id: string
  world: SessionWorld
  title: string
  cwd: string
  messages?: SessionMessage[]
  archive?: ArchivedEntry[]
  colleagueId?: string
  pinnedAt?: number
  todos?: TodoItem[]
}

/** One conversation with the computer's assistant. */
export class Session {
  readonly id: string
  readonly world: SessionWorld
  /** The AI colleague whose conversation it is. */
  colleagueId?: string
  readonly queue = new MessageQueue()
  title: string
  cwd: string
  pinnedAt?: number
  updatedAt: number
  archive: readonly ArchivedEntry[]
  todos?: TodoItem[]
  run?: Run
  fusion: FusionChoice | null = null
  /** With the revision that each came with. */
  deliberations: { revision: number; stored: StoredDeliberation }[] = []
  /** Messages that came with the order to begin a turn. Of those nothing is promised, unlike of delivered ones. */
  readonly asked = new Set<string>()
  /** Tools that the user allowed for the rest of this conversation. */
  readonly allowedTools = new Set<string>()
  /** A new one means that the positions of older messages no longer hold. */
  storageGeneration = randomUUID()
  #messages: readonly SessionMessage[]

  constructor(
    private readonly computer: Computer,
    traits: SessionTraits,
  ) {
    this.id = traits.id
    this.world = traits.world
    this.colleagueId = traits.colleagueId
    this.title = traits.title
    this.cwd = traits.cwd
    this.pinnedAt = traits.pinnedAt
    this.todos = traits.todos
    this.#messages = traits.messages ?? []
    this.archive = traits.archive ?? []
    this.updatedAt = this.#messages.at(-1)?.createdAt ?? computer.clock.now()
    this.touch()
  }

  get messages() {
    return this.#messages
  }

  get revision() {
    return revisionOf(this.computer, this.id)
  }

  get model() {
    return this.world === 'workspace' ? workspaceModel(this.computer) : codeModel(this.computer, this.id)
  }

  /** Every change that phones should see raises the revision. */
  touch() {
    return raiseRevision(this.computer, this.id)
  }

  append(...messages: SessionMessage[]) {
    this.#set([...this.#messages, ...messages])
  }

  insertAt(index: number, message: SessionMessage) {
    this.#set(this.#messages.toSpliced(index, 0, message))
  }

  change(id: string, fields: Partial<SessionMessage>) {
    this.#set(this.#messages.map((message) => (message.id === id ? { ...message, ...fields } : message)))
  }

  /** Drops this message and all after it. */
  cutAt(index: number) {
    this.#set(this.#messages.slice(0, index))
  }

  /** Puts everything into the archive and begins anew, with the last exchange in mind. */
  startTopic() {
    const own = this.#messages.filter(({ carried }) => !carried)
    this.archive = [...this.archive, ...own.map(archived)]
    this.startOver(own.filter(isPlainText).slice(-2).map(carriedOver))
  }

  startOver(messages: SessionMessage[] = []) {
    this.storageGeneration = randomUUID()
    this.deliberations = []
    this.todos = undefined
    this.#set(messages)
  }

  #set(messages: readonly SessionMessage[]) {
    this.#messages = messages
    this.updatedAt = this.computer.clock.now()
    this.touch()
  }
}

const isPlainText = ({ role, content }: SessionMessage) =>
  role !== 'tool' && content.every(({ type }) => type === 'text')

const carriedOver = (message: SessionMessage) => ({ ...message, id: randomUUID(), carried: true })

const archived = ({ id, createdAt = 0, role, content }: SessionMessage): ArchivedEntry => ({
  id,
  ts: createdAt,
  role,
  text: content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n'),
  content,
})
