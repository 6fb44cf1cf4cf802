/*
 * Keeps a list of files for each account and lets somebody signed in save a file there from a
 * chat. The message is found by conv and seq, and the new entry takes its name and size from that
 * message, not from the request.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { count, object, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import { chatsOf } from '../messaging/Chats.ts'

export interface DriveFile {
  fileId: string
  name: string
  size: number
  /** The folder in which it lies. */
  folder: string
}

export const driveOf = stateOf((_: Account): DriveFile[] => [])

export const driveEndpoints: Endpoints = {
  /** A copy of a file from a chat, which outlives the chat's. */
  'POST /app/drive/chat-file': signedIn(
    { body: object({ conv: text, seq: count, fileId: text }) },
    ({ account, body, say, world }) => {
      const { conv, fileId, seq } = body
      const message = chatsOf(world)
        .find(conv, account)
        ?.messages.find((one) => one.seq === seq)
      const file = message?.type === 'file' ? JSON.parse(message.body) : undefined
      // A chat or message that isn't found, or a message of another type, leaves file undefined,
      // which equals no text, so this one check declines them all.
      if (file?.fileId !== fileId) throw new Decline(404, say('文件不存在', 'No such file'))
      const copy = {
        fileId,
        name: file.name,
        size: file.size,
        folder: say('来自聊天的文件', 'Files from chats'),
      }
      driveOf(account).push(copy)
      return { file: copy }
    },
  ),
}
