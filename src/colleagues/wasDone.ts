import type { AccountResult } from '#relay/http/requests.ts'

/** The relay has said yes to a change, perhaps without another word. */
export const wasDone = (reply: AccountResult) => reply.ok || reply.code === 'bad_response'
