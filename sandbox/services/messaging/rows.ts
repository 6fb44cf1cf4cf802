import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { botNamed } from '../people/bots.ts'
import { type Chat, type Message, memberOf } from './Chats.ts'

interface Marks {
  pinned: boolean
  muted: boolean
  unreadMark: boolean
}

const marks = stateOf((_: Account) => new Map<string, Marks>())

/** What an account has set for one of its conversations. */
export function marksOf(account: Account, { id }: Chat) {
  const known = marks(account).get(id) ?? { pinned: false, muted: false, unreadMark: false }
  marks(account).set(id, known)
  return known
}

const unlisted = stateOf((_: Account) => new Map<string, number>())

/** Takes a conversation out of an account's list until somebody writes there again. */
export const unlist = (account: Account, { id, messages }: Chat) =>
  unlisted(account).set(id, messages.at(-1)?.seq ?? 0)

export const isListed = (account: Account, { id, messages }: Chat) =>
  (messages.at(-1)?.seq ?? 0) !== unlisted(account).get(id)

const mostFaces = 9

/** The row that stands for a conversation in an account's list. */
export function conversationRow(world: World, account: Account, chat: Chat) {
  const { hidden, mentionedAt = 0, readSeq } = memberOf(chat, account)
  const isShown = ({ seq, type }: Message) => type !== 'revoke' && !hidden.has(seq)
  const last = chat.messages.findLast(isShown)
  const unread = chat.messages
    .slice(chat.messages.findLastIndex(({ seq }) => seq <= readSeq) + 1)
    .filter((message) => isShown(message) && message.sender !== account.name)
  return {
    id: chat.id,
    kind: chat.kind,
    ...marksOf(account, chat),
    ...(chat.kind === 'self' && { system: 'file-transfer' }),
    ...(chat.kind === 'direct' && peerFields(world, account, chat)),
    ...groupFields(chat),
    ...assistantFields(chat),
    unread: unread.length,
    atMe: mentionedAt > readSeq,
    ...(unread[0] && { firstUnreadSeq: unread[0].seq }),
    lastSeq: chat.messages.at(-1)?.seq ?? 0,
    ...(last && { last }),
  }
}

function peerFields(world: World, { name }: Account, { members }: Chat) {
  const { username, readSeq } = members.find((member) => member.username !== name) ?? members[0]!
  return { peer: username, peerReadSeq: readSeq, ...(botNamed(world, username) && { peerBot: true }) }
}

function assistantFields({ assistant }: Chat) {
  if (!assistant) return {}
  const { colleagueId, host, name } = assistant
  return { title: name, ...(colleagueId ? { colleagueId } : { assistantHostId: host }) }
}

function groupFields({ group, members }: Chat) {
  if (!group) return {}
  const { title, orgId, agents } = group
  const faces = [
    ...members.map(({ username }) => username),
    ...agents.map(({ colleagueId }) => `agent:${colleagueId}`),
  ].slice(0, mostFaces)
  return {
    title,
    orgId,
    memberCount: members.length,
    agentCount: agents.length,
    faces,
    faceProfiles: Object.fromEntries(
      agents.map(({ colleagueId, name, avatar }) => [`agent:${colleagueId}`, { name, avatar }]),
    ),
    facesVer: faces.join(),
  }
}
