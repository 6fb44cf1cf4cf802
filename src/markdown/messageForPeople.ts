import type { ImMessage } from '#shared/im/messages.ts'
import { replyForPeople } from './replyForPeople.ts'

/** A message as all may read it: what an AI says names the folders of somebody's computer. */
export function messageForPeople(message: ImMessage): ImMessage {
  const { agent, body, senderBot, type } = message
  return type === 'text' && (agent || senderBot) ? { ...message, body: replyForPeople(body) } : message
}
