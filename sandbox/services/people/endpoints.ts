/*
 * Serves the messenger's contacts: friendships, remarks, blocks, nicknames, search and profiles.
 * Handlers turn a given user name into an account through accountNamed and then read or change the
 * contacts of the one who asks; friendship concerns the contacts of both sides. Contacts refer to
 * people by account name, not by object. Changes to friendships and nicknames are also pushed to
 * phones, so that they needn't ask again.
 */
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, flag, object, optional, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { organisationsOf } from '../organisations/state.ts'
import { letPeopleAccept } from './answers.ts'
import { ownerOfBot, writerNamed } from './bots.ts'
import { answerFriendship, askFriendship, contactsOf, nicknames, profileOf, tellFriends } from './state.ts'

export const peopleEndpoints: Endpoints = {
  'GET /app/im/friends': signedIn({}, ({ account }) => {
    // Incoming requests are a map from name to message, while friends and outgoing requests are
    // plain sets of names. An empty message is left out of the answer.
    const { friends, incoming, outgoing } = contactsOf(account)
    return {
      friends: [...friends].map((username) => ({ username, kind: 'person' })),
      incoming: [...incoming].map(([username, message]) => ({ username, ...(message && { message }) })),
      outgoing: [...outgoing].map((username) => ({ username })),
    }
  }),

  'POST /app/im/friends/request': signedIn({ body: object({ to: text, message: anyText }) }, (visit) => {
    const { account, body, world } = visit
    const other = accountNamed(visit, body.to)
    const status = askFriendship(world, account, other, body.message)
    // This isn't awaited, so the asker sees "pending" at once, and somebody of the cast may accept
    // later. Any other status needs no answer and skips this step.
    if (status === 'pending') void letPeopleAccept(world, account, other)
    return { status }
  }),

  'POST /app/im/friends/respond': signedIn({ body: object({ username: text, accept: flag }) }, (visit) => {
    const { account, body, say, world } = visit
    const other = accountNamed(visit, body.username)
    // Only a request that is still listed as incoming can be answered. This also keeps an account
    // from making a friendship that nobody has asked for.
    if (!contactsOf(account).incoming.has(other.name))
      throw new Decline(404, say('这条申请已经处理过了', 'This request has been answered'))
    answerFriendship(world, account, other, body.accept)
  }),

  'DELETE /app/im/friends/:username': signedIn({}, (visit) => {
    const { account, path, world } = visit
    const other = accountNamed(visit, path.username!)
    // Each side holds its own set of friends, so both entries must go; otherwise one of the two
    // would still see the other as a friend.
    contactsOf(account).friends.delete(other.name)
    contactsOf(other).friends.delete(account.name)
    tellFriends(world, account, other)
  }),

  'GET /app/im/remarks': signedIn({}, ({ account }) => ({
    remarks: [...contactsOf(account).remarks].map(([username, remark]) => ({ username, remark })),
  })),
  'POST /app/im/remarks': signedIn({ body: object({ username: text, remark: anyText }) }, (visit) => {
    const { remarks } = contactsOf(visit.account)
    const { name } = accountNamed(visit, visit.body.username)
    // An empty remark removes the entry, so the list of remarks holds no blank ones.
    if (visit.body.remark) remarks.set(name, visit.body.remark)
    else remarks.delete(name)
  }),

  'GET /app/im/blocks': signedIn({}, ({ account }) => ({
    blocks: [...contactsOf(account).blocked].map((username) => ({ username })),
  })),
  'POST /app/im/blocks': signedIn({ body: object({ username: text }) }, (visit) => {
    // The name is stored as the account spells it and not as it was typed, because the profile
    // looks it up by account name. For the bot Wiki, " Wiki " is stored as "wiki".
    contactsOf(visit.account).blocked.add(accountNamed(visit, visit.body.username).name)
  }),
  'DELETE /app/im/blocks/:username': signedIn({}, (visit) => {
    contactsOf(visit.account).blocked.delete(accountNamed(visit, visit.path.username!).name)
  }),

  'GET /app/im/nicknames': signedIn({}, ({ world }) => ({ nicknames: nicknames(world) })),

  'GET /app/im/resolve': signedIn({ query: object({ q: text, username: text }) }, ({ query, world }) => {
    // The search takes a user name in any case or a phone number. +86 is dropped from both sides
    // of the comparison, so a number matches with or without it. Only world.accounts is searched,
    // not the bots.
    const wanted = query.q.trim().toLowerCase()
    const account = [...world.accounts.values()].find(
      ({ name, phone }) => name === wanted || phone?.number.replace('+86', '') === wanted.replace('+86', ''),
    )
    return account ? { exists: true, username: account.name } : { exists: false }
  }),

  'GET /app/im/profile': signedIn({ query: object({ username: text }) }, (visit) => {
    const { account, query, world } = visit
    const other = accountNamed(visit, query.username)
    const { remarks, blocked } = contactsOf(account)
    // An owner is found only when the name belongs to a bot, so its presence decides whether the
    // answer carries kind and owner.
    const owner = ownerOfBot(world, other.name)
    // The answer is seen from the asker's side: friendship, blocked and remark come from their
    // contacts. Common groups are the asker's own chats that have the other as a member, and chats
    // without a group are dropped.
    return {
      id: other.id,
      username: other.name,
      ...(owner && { kind: 'bot', owner: owner.name }),
      self: other === account,
      friendship: friendship(account, other),
      blocked: blocked.has(other.name),
      remark: remarks.get(other.name) ?? '',
      ...profileOf(other),
      orgs: sharedPlaces(world, account, other),
      commonGroups: chatsOf(world)
        .of(account)
        .filter(({ members }) => members.some(({ username }) => username === other.name))
        .flatMap(({ id, group, members }) =>
          group ? [{ id, title: group.title, memberCount: members.length }] : [],
        ),
    }
  }),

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
    ({ account, body, world }) => {
      // This writes into the stored profile object itself, the one that later requests for a
      // profile read.
      Object.assign(profileOf(account), body)
      // The comparison is with undefined because an empty nickname is a change as well and has to
      // be announced. The other fields are saved without a push.
      if (body.nickname !== undefined)
        for (const other of world.accounts.values())
          world.relay.push(other, {
            t: 'im',
            event: 'nickname',
            username: account.name,
            nickname: body.nickname,
          })
      return profileOf(account)
    },
  ),
}

/**
 * The name is trimmed and lowered on the way, and bots are found as well as people. An unknown
 * name throws a 404, so callers can use the result without checking it.
 */
export function accountNamed({ say, world }: SignedInVisit<unknown, unknown>, name: string): Account {
  const account = writerNamed(world, name)
  if (!account) throw new Decline(404, say('没有这个用户', 'No such user'), 'user_unknown')
  return account
}

/**
 * Tells how things stand from the side of the first account: when A has asked B, A sees
 * "pending-out" and B sees "pending-in". The order of the checks decides when several apply, so a
 * friendship counts before any request, and an outgoing request before an incoming one.
 */
function friendship(account: Account, { name }: Account) {
  const { friends, incoming, outgoing } = contactsOf(account)
  if (name === account.name) return 'self'
  if (friends.has(name)) return 'accepted'
  if (outgoing.has(name)) return 'pending-out'
  return incoming.has(name) ? 'pending-in' : 'none'
}

/** Where both work, with the other one's place there. */
const sharedPlaces = (world: World, account: Account, other: Account) =>
  organisationsOf(world, account).flatMap((organisation) => {
    const member = organisation.member(other.name)
    // The empty list makes flatMap leave out organisations of the asker in which the other isn't a
    // member.
    if (!member) return []
    // The member holds a department's id, which is turned into its name below, or into an empty
    // text when the organisation has no such department.
    const { department, jobTitle, realName } = member
    return {
      org: organisation.id,
      orgName: organisation.name,
      realName,
      department: organisation.department(department)?.name ?? '',
      jobTitle,
    }
  })
