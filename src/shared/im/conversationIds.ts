import { normalizeAccount } from '../account/names.ts'

const newChatPrefix = 'new:'

/** A chat with somebody to whom nobody has written yet; the relay gives it its own id with the first message. */
export const newChatWith = (username: string) => newChatPrefix + normalizeAccount(username)

/** Whose chat that is; nothing for one that the relay knows. */
export const newChatPeer = (conv: string) =>
  conv.startsWith(newChatPrefix) ? conv.slice(newChatPrefix.length) : undefined

export const isDirectChat = (conv: string) => conv.startsWith('d:')
export const isGroupChat = (conv: string) => conv.startsWith('g:')
/** The user's own devices among themselves. */
export const isSelfChat = (conv: string) => conv.startsWith('s:')
/** With an AI colleague of the user's own, or with the assistant of a computer. */
export const isPrivateAiChat = (conv: string) => /^[ap]:/.test(conv)

const agentPrefix = 'agent:'

/** The account under which an AI colleague writes. */
export const agentAccount = (colleagueId: string) => agentPrefix + colleagueId

export const colleagueOfAccount = (account: string) =>
  account.startsWith(agentPrefix) ? account.slice(agentPrefix.length) : undefined
