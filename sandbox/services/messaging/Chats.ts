import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

export interface Message {
  seq: number
  id: string
  sender: string
  /** "text", "code", "file", "location", "record", "system", "revoke" or "revoked". */
  type: string
  body: string
  at: number
  quote?: unknown
  /** Written by the AI colleague with this id. */
  agent?: true
  agentId?: string
  /** Written by the group's own helper of this kind. */
  bot?: string
  /** The relay's copy is broken: phones get something unreadable in its place. */
  damaged?: true
}

export interface Member {
  username: string
  role: 'owner' | 'admin' | 'member'
  joinedAt: number
  readSeq: number
  /** The last message that names this member. */
  mentionedAt?: number
  /** The messages that this member has deleted for themselves. */
  readonly hidden: Set<number>
}

/** An AI colleague in a group. */
export interface GroupAgent {
  colleagueId: string
  name: string
  title: string
  avatar: string
  owner: string
}

export interface Group {
  title: string
  announcement: string
  voiceAutoAgent: boolean
  agents: GroupAgent[]
  /** When a temporary group ends. */
  dissolveAt?: number
  /** Empty for a group that belongs to no organisation. */
  orgId: string
}

/** Whom a private chat with an assistant is with: an AI colleague, or the assistant of a computer. */
export interface Assistant {
  colleagueId?: string
  host?: string
  name: string
}

export interface Chat {
  id: string
  kind: 'assistant-private' | 'colleague-private' | 'direct' | 'group' | 'self'
  members: Member[]
  messages: Message[]
  reactions: { seq: number; emoji: string; username: string }[]
  group?: Group
  assistant?: Assistant
}

interface Draft extends Partial<Message> {
  sender: string
  body: string
  mentions?: string[]
}

/** Every conversation of the sandbox. Whoever takes part in one sees the same messages. */
export class Chats {
  readonly #chats = new Map<string, Chat>()

  constructor(private readonly world: World) {}

  /** Those that an account takes part in. */
  of({ name }: Account) {
    return [...this.#chats.values()].filter(({ members }) =>
      members.some(({ username }) => username === name),
    )
  }

  named = (id: string) => this.#chats.get(id)

  find(id: string, { name }: Account) {
    const chat = this.#chats.get(id)
    return chat?.members.some(({ username }) => username === name) ? chat : undefined
  }

  self({ name }: Account) {
    return this.#open(`s:${name}`, 'self', [name])
  }

  direct(one: Account, other: Account) {
    const names = [one.name, other.name].sort()
    return this.#open(`d:${names.join('+')}`, 'direct', names)
  }

  /** The first of these people owns the group. */
  group(names: readonly string[], traits: Partial<Group> & { title: string }) {
    const chat = this.#open(`g:${randomUUID()}`, 'group', names)
    chat.members[0]!.role = 'owner'
    chat.group = { announcement: '', voiceAutoAgent: false, agents: [], orgId: '', ...traits }
    return chat
  }

  private({ name }: Account, assistant: Assistant) {
    const { colleagueId, host } = assistant
    const chat = colleagueId
      ? this.#open(`p:${name}+${colleagueId}`, 'colleague-private', [name])
      : this.#open(`a:${name}+${host}`, 'assistant-private', [name])
    chat.assistant = assistant
    return chat
  }

  /** Stores a message and tells everybody whom it reaches. */
  post(chat: Chat, { mentions = [], ...draft }: Draft): Message {
    const seq = (chat.messages.at(-1)?.seq ?? 0) + 1
    const message = { id: randomUUID(), type: 'text', at: this.world.clock.now(), ...draft, seq }
    chat.messages.push(message)
    for (const member of chat.members) {
      // What was long on its way may come after messages that its sender hasn't seen.
      if (member.username === message.sender && member.readSeq === seq - 1) member.readSeq = seq
      if (mentions.includes(member.username)) member.mentionedAt = seq
      const about = {
        seq,
        from: message.sender,
        ...(mentions.includes(member.username) && { mentioned: true }),
        ...(message.type === 'system' && { sys: true }),
      }
      this.tell(chat, 'message', about, [member.username])
    }
    return message
  }

  /** Tells everybody in a conversation, or only some, that something about it changed. */
  tell(chat: Chat, event: string, more: object = {}, to = chat.members.map(({ username }) => username)) {
    for (const name of to) {
      const account = this.world.accounts.get(name)
      if (account) this.world.relay.push(account, { t: 'im', event, conv: chat.id, ...more })
    }
  }

  /** Stores many messages at once and tells of the last one, as after hours without a network. */
  postMany(chat: Chat, senders: readonly string[], count: number) {
    const now = this.world.clock.now()
    const first = (chat.messages.at(-1)?.seq ?? 0) + 1
    for (let seq = first; seq < first + count; seq++) {
      const sender = senders[seq % senders.length]!
      chat.messages.push({
        seq,
        id: randomUUID(),
        sender,
        type: 'text',
        body: `${seq}`,
        at: now - (first + count - seq),
      })
    }
    const { seq, sender } = chat.messages.at(-1)!
    this.tell(chat, 'message', { seq, from: sender })
  }

  /** Somebody goes by another user name from now on. */
  rename(former: string, username: string) {
    for (const { members, messages } of this.#chats.values()) {
      for (const member of members) if (member.username === former) member.username = username
      for (const message of messages) if (message.sender === former) message.sender = username
    }
  }

  leave(chat: Chat, username: string) {
    chat.members = chat.members.filter((member) => member.username !== username)
  }

  /** Ends a group for everybody. */
  dissolve(chat: Chat) {
    const names = chat.members.map(({ username }) => username)
    this.#chats.delete(chat.id)
    chat.members = []
    this.tell(chat, 'conv', {}, names)
  }

  join(chat: Chat, username: string): Member {
    const member: Member = {
      username,
      role: 'member',
      joinedAt: this.world.clock.now(),
      readSeq: 0,
      hidden: new Set(),
    }
    chat.members.push(member)
    return member
  }

  #open(id: string, kind: Chat['kind'], names: readonly string[]) {
    const known = this.#chats.get(id)
    if (known) return known
    const chat: Chat = { id, kind, members: [], messages: [], reactions: [] }
    for (const name of names) this.join(chat, name)
    this.#chats.set(id, chat)
    return chat
  }
}

export const chatsOf = stateOf((world: World) => new Chats(world))

/** What a member gets to see of a conversation: not what they have deleted, and broken messages as something broken. */
export function messagesFor({ hidden }: Member, messages: readonly Message[]): unknown[] {
  const seen = hidden.size ? messages.filter(({ seq }) => !hidden.has(seq)) : messages
  return seen.map((message) => (message.damaged ? null : message))
}

export const memberOf = (chat: Chat, { name }: Account) =>
  chat.members.find(({ username }) => username === name)!
