import type { Answer } from '#relay/http/askRelay.ts'

/** The relay has said yes to a change, perhaps without another word. */
export const wasDone = (reply: Answer) => reply.ok !== undefined || reply.code === 'bad_response'
