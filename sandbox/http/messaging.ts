/*
 * Offers an account's conversations over HTTP: listing, paging, sending, marking as read, muting
 * and pinning. The state is in the conversations that `../messaging.ts` keeps for each account,
 * and the endpoints change those objects in place. Friends, nicknames and similar lists are fixed
 * answers that depend on no stored state, while the profile is kept with the account.
 */
import {
  type Conversation,
  conversationRow,
  findConversation,
  listConversations,
  sendArgs,
  sendMessage,
} from '../messaging.ts'
import { anyText, count, digits, flag, object, oneOf, optional, text } from '../shape.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from './endpoint.ts'

const contacts = ['lin', 'chen']

export const messagingEndpoints: Endpoints = {
  'GET /app/im/conversations': signedIn(
    { query: object({ private: oneOf('1'), activityVersion: oneOf('3') }) },
    ({ account }) => ({
      conversations: listConversations(account)
        .map(conversationRow)
        .sort((a, b) => (b.last?.at ?? 0) - (a.last?.at ?? 0)),
    }),
  ),

  'GET /app/im/pull': signedIn(
    { query: object({ conv: text, since: optional(digits), before: optional(digits), limit: digits }) },
    (visit) => {
      // `before` pages backwards and takes precedence over `since`. With messages 1 to 10 and a
      // limit of 3, `since` 4 gives 5, 6, 7, and `before` 8 gives 5, 6, 7 as well, since the page
      // is cut from the end. Both come in ascending order.
      const { since, before, limit } = visit.query
      const { messages } = conversationOf(visit, visit.query.conv)
      const rows =
        before === undefined
          ? messages.filter(({ seq }) => seq > (since ?? 0)).slice(0, limit)
          : messages.filter(({ seq }) => seq < before).slice(-limit)
      // `latest` is the newest seq of the whole conversation, not of this page, so a client can
      // tell whether more is to come.
      return { messages: rows, latest: messages.at(-1)?.seq ?? 0 }
    },
  ),

  'POST /app/im/send': signedIn({ body: sendArgs }, ({ account, body, world }) => {
    // An unknown conversation comes back as a value and turns into a 404 here, whereas a malformed
    // id is thrown by `sendMessage` itself.
    const sent = sendMessage(world, account, body)
    if ('error' in sent) throw new Decline(404, sent.error, sent.code)
    return sent
  }),

  'POST /app/im/read': signedIn({ body: object({ conv: text, seq: count }) }, (visit) => {
    const chat = conversationOf(visit, visit.body.conv)
    // The mark only moves forward: after seq 5, a late request for seq 3 leaves it at 5.
    chat.readSeq = Math.max(chat.readSeq, visit.body.seq)
    return { ok: true }
  }),

  'POST /app/im/conversations/mute': signedIn({ body: object({ conv: text, muted: flag }) }, (visit) => {
    conversationOf(visit, visit.body.conv).muted = visit.body.muted
    return { ok: true }
  }),

  'POST /app/im/conversations/pin': signedIn({ body: object({ conv: text, pinned: flag }) }, (visit) => {
    conversationOf(visit, visit.body.conv).pinned = visit.body.pinned
    return { ok: true }
  }),

  'GET /app/im/friends': signedIn({}, () => ({
    friends: contacts.map((username) => ({ username, kind: 'person' })),
    incoming: [],
    outgoing: [],
  })),
  'GET /app/im/remarks': signedIn({}, () => ({ remarks: [] })),
  'GET /app/im/nicknames': signedIn({}, () => ({ nicknames: [{ username: 'lin', nickname: '林小满' }] })),
  'GET /app/im/bots': signedIn({}, () => ({ bots: [] })),
  'GET /app/im/blocks': signedIn({}, () => ({ blocks: [] })),
  'GET /app/im/moments/badge': signedIn({}, () => ({ unseen: 0, latestAt: 0, notices: 0 })),
  'POST /app/im/moments/seen': signedIn({ body: object({ at: count }) }, () => ({ ok: true })),
  'GET /app/im/results/notifications': signedIn({ query: object({ since: digits }) }, () => ({
    notifications: [],
  })),
  'GET /app/im/assistant-private/profiles': signedIn({}, ({ account }) => ({
    profiles: account.computers.map(({ device }) => ({ hostId: device, name: '你的助理' })),
  })),

  'GET /app/im/me': signedIn({}, ({ account }) => ({
    ...profileOf(account),
    handles: { username: account.name, phone: account.phone?.number ?? '', email: '' },
  })),
  'POST /app/im/me': signedIn(
    {
      body: object({
        nickname: optional(anyText),
        gender: optional(anyText),
        region: optional(anyText),
        bio: optional(anyText),
      }),
    },
    ({ account, body }) => Object.assign(profileOf(account), body),
  ),
}

/**
 * `POST /app/im/me` writes straight into this object, so an edit lasts only because `area` keeps
 * what it made the first time.
 */
const profileOf = (account: SignedInVisit['account']) =>
  account.area('profile', () => ({ nickname: '', gender: '', region: '', bio: '' }))

/**
 * Searches the visitor's own conversations only, so the id of a chat between others gets the same
 * 404 as one that doesn't exist.
 */
function conversationOf({ account, say }: SignedInVisit, id: string): Conversation {
  const chat = findConversation(account, id)
  if (!chat) throw new Decline(404, say('会话不存在', 'No such conversation'), 'conversation_unknown')
  return chat
}
