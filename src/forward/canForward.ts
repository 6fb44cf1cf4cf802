import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import type { ImMessage } from '#shared/im/messages.ts'

const notForOthers: readonly string[] = ['revoke', 'revoked', 'system']

/** Whether a message can be sent on, to people and to AIs: the relay has all of it. */
export const canForward = (message: ImMessage) =>
  !message.local && message.seq > 0 && !notForOthers.includes(message.type) && !hasExpiredMedia(message)
