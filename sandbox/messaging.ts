/*
 * Keeps the conversations of each account and passes messages between accounts. A direct chat
 * exists twice, once for each side, with the same id but its own list, numbering and read mark.
 * Sending stores the message in the sender's copy and then in the peer's, and each storing pushes
 * a frame to the phones of that copy's owner. The self chat is there from the start, while direct
 * chats are made when first needed.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from './account.ts'
import { anyText, anything, listOf, object, oneOf, optional, record, ShapeError, text } from './shape.ts'
import type { World } from './world.ts'

interface Message {
  /**
   * Counts from 1 within one account's copy of a conversation, so the two sides of a chat may
   * number the same message differently.
   */
  seq: number
  id: string
  sender: string
  type: string
  body: string
  at: number
  quote?: unknown
}

export interface Conversation {
  id: string
  kind: 'direct' | 'self'
  /** The other account of a direct chat. */
  peer?: string
  messages: Message[]
  /**
   * Messages with a higher seq are unread; 0 means that nothing has been read yet.
   */
  readSeq: number
  muted: boolean
  pinned: boolean
}

const media = optional(record)

/** What one sent message carries, over the socket or over HTTP. */
export const sendArgs = object({
  id: text,
  conv: optional(text),
  to: optional(text),
  body: optional(anyText),
  type: optional(oneOf('code', 'file', 'location')),
  fileId: optional(text),
  voice: media,
  video: media,
  image: media,
  sticker: media,
  batch: media,
  mentions: optional(listOf(text)),
  quote: optional(anything),
})

type SendArgs = ReturnType<typeof sendArgs>

const conversations = (account: Account) =>
  account.area(
    'conversations',
    () => new Map<string, Conversation>([[`s:${account.name}`, selfChat(account)]]),
  )

const selfChat = (account: Account): Conversation => ({
  id: `s:${account.name}`,
  kind: 'self',
  messages: [],
  readSeq: 0,
  muted: false,
  pinned: false,
})

export const listConversations = (account: Account) => [...conversations(account).values()]

export const findConversation = (account: Account, id: string) => conversations(account).get(id)

/**
 * Sorting makes the id the same from both sides: `lin` writing to `chen` and `chen` writing to
 * `lin` both get `d:chen+lin`.
 */
const directChatId = (one: string, other: string) => `d:${[one, other].sort().join('+')}`

function directChat(account: Account, peer: string) {
  const chats = conversations(account)
  const id = directChatId(account.name, peer)
  // `selfChat` only lends its defaults here. The new chat needs a `messages` array of its own.
  const chat = chats.get(id) ?? { ...selfChat(account), id, kind: 'direct', peer, messages: [] }
  chats.set(id, chat)
  return chat
}

type Sent = { conv: string; seq: number; at: number } | { error: string; code: string }

/** Stores a message and tells everybody whom it reaches. The same id again gives the stored one. */
export function sendMessage(world: World, account: Account, args: SendArgs): Sent {
  if (!/^[A-Za-z\d-]{8,64}$/.test(args.id))
    throw new ShapeError('a message id has 8 to 64 letters, digits and "-"')
  // Equal when both are missing or both are given, so exactly one of them passes.
  if (!args.conv === !args.to) throw new ShapeError('a message names either a conversation or a peer')
  const chat = args.to
    ? directChat(account, args.to.toLowerCase())
    : findConversation(account, args.conv ?? '')
  if (!chat) return { error: '会话不存在', code: 'conversation_unknown' }
  // Makes a repeated send harmless: the stored message is returned, and nothing is appended or
  // pushed again. The id is looked for in this chat only.
  const sent = chat.messages.find(({ id }) => id === args.id) ?? store(world, account, chat, args)
  return { conv: chat.id, seq: sent.seq, at: sent.at }
}

function store(world: World, account: Account, chat: Conversation, args: SendArgs) {
  const { id, type = 'text', body = '', quote } = args
  const message = { id, sender: account.name, type, body, at: world.clock.now(), ...(quote ? { quote } : {}) }
  const stored = append(world, account, chat, message)
  // Whoever sends has read the chat up to there, so a message of one's own never counts as unread.
  chat.readSeq = stored.seq
  // A peer without an account is no error: the message then stays in the sender's copy alone.
  const peer = chat.peer ? world.accounts.get(chat.peer) : undefined
  if (peer) append(world, peer, directChat(peer, account.name), message)
  return stored
}

function append(world: World, account: Account, chat: Conversation, message: Omit<Message, 'seq'>) {
  // The first message gets 1, later ones one more than the last. `pull` and the unread count rely
  // on the list staying in this order.
  const stored = { ...message, seq: (chat.messages.at(-1)?.seq ?? 0) + 1 }
  chat.messages.push(stored)
  const { sender } = message
  world.relay.push(account, { t: 'im', event: 'message', conv: chat.id, seq: stored.seq, from: sender })
  return stored
}

/** Somebody writes to this account. */
export function receiveMessage(world: World, account: Account, from: string, body: string) {
  const message = { id: randomUUID(), sender: from, type: 'text', body, at: world.clock.now() }
  const chat = directChat(account, from)
  return { conv: chat.id, seq: append(world, account, chat, message).seq }
}

/** The row that stands for a conversation in the list. */
export function conversationRow(chat: Conversation) {
  const last = chat.messages.at(-1)
  const unread = chat.messages.filter(({ seq }) => seq > chat.readSeq)
  return {
    id: chat.id,
    kind: chat.kind,
    ...(chat.kind === 'self' && { system: 'file-transfer' }),
    ...(chat.peer && { peer: chat.peer, peerReadSeq: 0 }),
    pinned: chat.pinned,
    muted: chat.muted,
    unread: unread.length,
    unreadMark: false,
    atMe: false,
    ...(unread[0] && { firstUnreadSeq: unread[0].seq }),
    lastSeq: last?.seq ?? 0,
    ...(last && { last }),
  }
}
