import { type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { digits, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { profileOf } from '../people/state.ts'
import { type Chat, chatsOf, type Message, memberOf } from './Chats.ts'
import { chatOf } from './endpoints.ts'

const longestQuery = 64
const mostChats = 20
const mostMessages = 20
const mostMembers = 5

export const searchEndpoints: Endpoints = {
  /** In everything (by "conv" or by "group"), or in one conversation. */
  'GET /app/im/search': signedIn(
    {
      query: object({
        q: text,
        by: optional(oneOf('conv', 'group')),
        conv: optional(text),
        offset: optional(digits),
      }),
    },
    (visit) => {
      const { by, conv, offset = 0, q } = visit.query
      if ((by === undefined) === (conv === undefined)) throw new ShapeError('query must have by or conv')
      if (q.trim() !== q || q.length > longestQuery)
        throw new ShapeError(`query.q must be trimmed and have at most ${longestQuery} characters`)
      if (conv) return searchChat(visit, chatOf(visit, conv), q, offset)
      return by === 'group' ? searchMembers(visit, q) : searchChats(visit, q)
    },
  ),
}

type AnyVisit = SignedInVisit<unknown, unknown>

const holds = (text: string, query: string) => text.toLowerCase().includes(query.toLowerCase())

function hitsIn({ account }: AnyVisit, chat: Chat, query: string) {
  const { hidden } = memberOf(chat, account)
  const isHit = ({ body, seq, type }: Message) => type === 'text' && !hidden.has(seq) && holds(body, query)
  return chat.messages.filter(isHit).reverse()
}

const shownHit = ({ agent, at, body, bot, sender, seq }: Message) => ({
  seq,
  sender,
  at,
  body,
  ...(agent && { agent }),
  ...(bot && { bot: true }),
})

function searchChat(visit: AnyVisit, chat: Chat, query: string, offset: number) {
  const hits = hitsIn(visit, chat, query)
  const end = offset + mostMessages
  return { results: hits.slice(offset, end).map(shownHit), more: hits.length > end }
}

function searchChats(visit: AnyVisit, query: string) {
  const convs = chatsOf(visit.world)
    .of(visit.account)
    .flatMap((chat) => {
      const hits = hitsIn(visit, chat, query)
      return hits[0] ? [{ conv: chat.id, count: hits.length, latest: shownHit(hits[0]) }] : []
    })
    .sort((a, b) => b.latest.at - a.latest.at)
  return { convs: convs.slice(0, mostChats), more: convs.length > mostChats }
}

/** Groups in which somebody is called so. */
function searchMembers({ account, world }: AnyVisit, query: string) {
  const nameOf = (username: string) => {
    const person = world.accounts.get(username)
    return person ? profileOf(person).nickname : username
  }
  const groups = chatsOf(world)
    .of(account)
    .filter(({ kind }) => kind === 'group')
    .flatMap(({ id, members }) => {
      const hits = members
        .map(({ username }) => ({ account: username, name: nameOf(username) }))
        .filter((member) => holds(member.account, query) || holds(member.name, query))
      return hits.length > 0
        ? [{ conv: id, members: hits.slice(0, mostMembers), memberTotal: hits.length }]
        : []
    })
  return { groups: groups.slice(0, mostChats), more: groups.length > mostChats }
}
