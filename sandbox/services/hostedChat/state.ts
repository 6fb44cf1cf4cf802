/*
 * Holds the shapes and the state of the hosted chat: an account has chats and memories, and a chat
 * has its messages, its queue and its latest run. Endpoints, replies and orders reach this state
 * through hostedChatOf and change it in place. The helpers make ids, chats and messages, and
 * isRunning tells whether a new question may be asked now or has to wait.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { Run } from './Run.ts'

export interface Picture {
  type: 'image'
  mediaType: string
  dataBase64: string
}

export type Part =
  | Picture
  | { type: 'text' | 'thinking'; text: string }
  | { type: 'tool_result'; toolUseId: string; images: Picture[] }

export interface Message {
  id: string
  role: 'assistant' | 'tool' | 'user'
  createdAt: number
  content: Part[]
}

export interface Question {
  text: string
  images: Picture[]
  model: string
}

export interface Waiting extends Question {
  id: string
  createdAt: number
}

export interface Chat {
  id: string
  title?: string
  updatedAt: number
  messages: Message[]
  /**
   * The first entry is asked next.
   */
  queue: Waiting[]
  /** The place of the last event. */
  seq: number
  /** The last reply, also after its end. */
  run?: Run
}

export interface Memory {
  id: string
  content: string
  createdAt: number
}

export const hostedChatOf = stateOf((_: Account) => ({
  chats: new Map<string, Chat>(),
  memories: [] as Memory[],
  /** So many messages are turned away, as by a reply that nothing may follow. */
  refusals: 0,
}))

/**
 * The first 12 characters of a UUID are eight hex digits, a hyphen and three more, as in
 * chat-1b9d6bcd-bbf.
 */
export const newId = (kind: string) => `${kind}-${randomUUID().slice(0, 12)}`

export function newChat(account: Account, now: number, title?: string): Chat {
  const chat: Chat = {
    id: newId('chat'),
    updatedAt: now,
    messages: [],
    queue: [],
    seq: 0,
    ...(title && { title }),
  }
  // The chat is listed from here on, even while it has no messages.
  hostedChatOf(account).chats.set(chat.id, chat)
  return chat
}

/**
 * A finished run stays on the chat, so having a run isn't enough.
 */
export const isRunning = ({ run }: Chat) => run !== undefined && !run.isOver

export const messageOf = (
  role: Message['role'],
  content: Part[],
  createdAt: number,
  id = newId('message'),
): Message => ({ id, role, createdAt, content })
