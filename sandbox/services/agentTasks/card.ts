/*
 * Shows the card of a colleague or bot in a chat and stores who may use it. An id that starts with
 * "bot:" is looked up among the asker's own bots, any other among the group's agents. Grants are
 * kept per chat under the colleague and the member's key, and the card merges them into the member
 * list that its owner sees.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { count, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { botRuntimesOf } from '../messaging/botRuntimes.ts'
import type { Chat } from '../messaging/Chats.ts'
import { chatOf } from '../messaging/endpoints.ts'
import { grantKey, grantsOf, homeOf } from './state.ts'

const policies = oneOf('always', 'ask', 'quota', 'never')

export const cardEndpoints: Endpoints = {
  'GET /app/im/agent/card': signedIn(
    { query: object({ conv: text, colleagueId: text, includeRecent: oneOf('0') }) },
    (visit) => {
      const chat = chatOf(visit, visit.query.conv)
      const { colleagueId } = visit.query
      const intro = colleagueId.startsWith('bot:')
        ? bot(visit, colleagueId)
        : colleague(visit, chat, colleagueId)
      // Only the owner gets the members and their policies; for others the reply has no members
      // field at all.
      const mine = intro.owner === visit.account.name
      return {
        mine,
        intro,
        defaultPolicy: 'ask',
        ...(mine && { members: members(visit, chat, colleagueId) }),
      }
    },
  ),

  'POST /app/im/agent/grant': signedIn(
    {
      body: object({
        conv: text,
        colleagueId: text,
        username: text,
        policy: policies,
        quota: optional(count),
      }),
    },
    (visit) => {
      const { colleagueId, conv, policy, quota, username } = visit.body
      const chat = chatOf(visit, conv)
      // Both or neither: 'quota' without a number fails, and so does 'ask' with a quota of 5.
      if ((policy === 'quota') !== (quota !== undefined))
        throw new ShapeError('body.quota belongs to the policy "quota"')
      if (quota !== undefined && (quota < 1 || quota > 999))
        throw new ShapeError('body.quota must be 1 to 999')
      // Compares with the keys from the member list: a plain username for a person, "agent:" and
      // the id for a colleague. The asker is not in that list and gets a 404 for their own name.
      if (!members(visit, chat, colleagueId).some(({ key }) => key === username))
        throw new Decline(404, visit.say('群里没有这个人', 'Nobody in this group has that name'))
      // Replaces the earlier grant as a whole, so going from a quota of 5 to 'always' leaves no
      // number behind.
      grantsOf(chat).set(grantKey(colleagueId, username), { policy, ...(quota !== undefined && { quota }) })
    },
  ),
}

type Visit = SignedInVisit<unknown, unknown>

function colleague({ say, world }: Visit, chat: Chat, colleagueId: string) {
  const agent = chat.group?.agents.find((candidate) => candidate.colleagueId === colleagueId)
  if (!agent) throw new Decline(404, say('这位同事不在群里', 'This colleague is not in the group'))
  const home = homeOf(world, agent)
  // Without a known home, or when the home doesn't list this colleague, persona and sessionId
  // become empty and the card is still shown.
  const { persona = '', sessionId = '' } =
    (home && colleaguesOf(home).find(({ id }) => id === colleagueId)) ?? {}
  const { avatar, name, owner, title } = agent
  // With no home the host counts as offline, and its id and name stay undefined.
  const computer = { hostId: home?.device, hostName: home?.name, hostOnline: home?.online ?? false }
  return { name, title, avatar, owner, persona, sessionId, kind: 'colleague', model: '', ...computer }
}

function bot({ account, say }: Visit, colleagueId: string) {
  // Only the asker's own runtimes are searched, so a bot's card is always theirs and carries the
  // members. Somebody else's bot gives a 404.
  const runtime = botRuntimesOf(account).find(({ botId }) => `bot:${botId}` === colleagueId)
  if (!runtime) throw new Decline(404, say('没有这个机器人', 'No such bot'))
  const { botName, hostName, state } = runtime
  return {
    name: botName,
    title: say('机器人', 'Bot'),
    avatar: '',
    owner: account.name,
    persona: '',
    kind: 'bot',
    model: '',
    hostName,
    hostOnline: state !== 'offline',
    botRuntime: runtime,
  }
}

/** Everybody else in the group: people first, then its other colleagues. */
function members({ account }: Visit, chat: Chat, colleagueId: string) {
  const people = chat.members
    .filter(({ username }) => username !== account.name)
    .map(({ username }) => ({ username, key: username, kind: 'human' }))
  // A chat without a group has no agents, so its list holds people only.
  const agents = (chat.group?.agents ?? [])
    .filter((agent) => agent.colleagueId !== colleagueId)
    .map((agent) => ({
      username: agent.name,
      key: `agent:${agent.colleagueId}`,
      colleagueId: agent.colleagueId,
      agent: true,
    }))
  return [...people, ...agents].map((member) => {
    const grant = grantsOf(chat).get(grantKey(colleagueId, member.key))
    // Later spreads win. With no grant the policy is 'ask'; a grant of 'quota' with 5 overrides it
    // and adds the number. The explicit mark tells a granted 'ask' from the default one.
    return { ...member, policy: 'ask', ...(grant && { ...grant, explicit: true }) }
  })
}
