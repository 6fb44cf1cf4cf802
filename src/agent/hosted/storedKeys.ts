/** What the phone keeps for an account: the chat and the model of the last time. */
export const topChatLastKey = (account: string) => `tovra.topchat.last.${account}`
export const topChatModelKey = (account: string) => `tovra.topchat.model.${account}`

/** Letters without an answer. */
export const sentLettersKey = (account: string) => `tovra.topchat.sent.${account}`

/** Messages that are being written anew. */
export const topChatEditsKey = (account: string) => `tovra.topchat.edits.${account}`

/** Begins the keys of all drafts of an account. */
export const topChatDraftKey = (account: string) => `tovra.topchat.draft.${encodeURIComponent(account)}.`

export const recentTopChatModelsKey = (account: string) =>
  `tovra.recentModels.accountChat.${JSON.stringify(account)}`
