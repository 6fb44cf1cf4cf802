import type { Account } from '../../core/account.ts'
import { ShapeError } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { relayFilesOf } from '../files/relayFiles.ts'
import { writerNamed } from '../people/bots.ts'
import { letPeopleAnswer } from './answers.ts'
import { blocked, isBlocked } from './blocked.ts'
import { type Chat, chatsOf } from './Chats.ts'
import type { SendArgs } from './sendArgs.ts'

type Sent = { conv: string; seq: number; at: number } | { error: string; code: string }

/** Takes a message of an account. The same id again gives the stored one. */
export function sendMessage(world: World, account: Account, args: SendArgs): Sent {
  const chats = chatsOf(world)
  const peer = args.to === undefined ? undefined : writerNamed(world, args.to)
  if (args.to !== undefined && !peer) return { error: '没有这个用户', code: 'user_unknown' }
  const chat = peer ? chats.direct(account, peer) : chats.find(args.conv!, account)
  if (!chat) return { error: '会话不存在', code: 'conversation_unknown' }
  const known = chat.messages.find(({ id }) => id === args.id)
  if (known) return { conv: chat.id, seq: known.seq, at: known.at }
  if (isBlocked(world, chat, account)) return blocked

  checkMentions(chat, account, args.mentions)
  const body = args.fileId ? fileBody(world, args) : args.body!
  if (!body) return { error: '文件不存在', code: 'file_unknown' }
  const { id, type = 'text', quote, mentions } = args
  const message = chats.post(chat, {
    id,
    sender: account.name,
    type,
    body,
    ...(quote && { quote }),
    ...(mentions && { mentions }),
  })
  letPeopleAnswer(world, account, chat, message)
  return { conv: chat.id, seq: message.seq, at: message.at }
}

function checkMentions({ kind, members }: Chat, { name }: Account, mentions: string[] = []) {
  for (const mentioned of mentions)
    if (kind !== 'group' || mentioned === name || !members.some(({ username }) => username === mentioned))
      throw new ShapeError(`args.mentions names ${mentioned}, who is nobody else in this group`)
}

/** The relay writes down which file it is; the sender told only its id. */
export function fileBody(
  world: World,
  { fileId, voice, sticker, video, image, batch }: Omit<SendArgs, 'id'>,
) {
  const file = relayFilesOf(world).find(fileId!)
  if (!file) return undefined
  const { name, bytes } = file
  return JSON.stringify({
    fileId,
    name,
    size: bytes.length,
    ...(voice && { voice: true, ...voice }),
    ...(sticker && { sticker }),
    ...(video && { video }),
    ...(image && { image }),
    ...(batch && { batch }),
  })
}
