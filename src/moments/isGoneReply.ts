import type { Answer } from '#relay/http/askRelay.ts'

const goneStatuses = [403, 404, 410]

/** The relay says that something is gone, or not for this user: asking again is of no use. */
export const isGoneReply = (reply: Answer | undefined) =>
  reply !== undefined && !reply.ok && reply.status !== undefined && goneStatuses.includes(reply.status)

/** What was to be deleted isn't there; a refusal alone leaves it where it was. */
export const isMissingReply = (reply: Answer | undefined) => isGoneReply(reply) && reply?.status !== 403
