import { keyValue } from '#platform/keyValue.ts'
import { keptTexts } from '#shared/KeptDrafts.ts'

/** Half-written lines for calls that are under way, by what they are meant for. */
export const callReplies = keptTexts(keyValue, 'tovra.callReplies')

export const forgetCallReplies = () => callReplies.forget()
