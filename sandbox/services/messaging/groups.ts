import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, count, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { realNameOf } from '../account/realName.ts'
import { colleaguesOf } from '../colleagues/state.ts'
import { writerNamed } from '../people/bots.ts'
import { type Chat, chatsOf, type Group, type GroupAgent, type Member, memberOf } from './Chats.ts'
import { chatOf } from './endpoints.ts'

const dayMs = 86_400_000

export const groupEndpoints: Endpoints = {
  'GET /app/im/groups/:conv': signedIn({}, (visit) => {
    const { id, group, members } = groupOf(visit)
    const people = members.map(({ username, role, joinedAt }) => ({ username, role, joinedAt }))
    return { conv: id, ...group, members: people }
  }),

  'GET /app/im/groups/:conv/reads': signedIn({}, (visit) => ({
    reads: groupOf(visit).members.map(({ username, readSeq }) => ({ username, seq: readSeq })),
  })),

  'POST /app/im/groups': signedIn(
    {
      body: object({
        title: text,
        members: listOf(text),
        agents: listOf(text),
        groupKind: oneOf('personal', 'org', 'temp'),
        orgId: optional(text),
        dissolveDays: optional(count),
      }),
    },
    (visit) => {
      const { account, body, say, world } = visit
      const { title, members, agents, groupKind, orgId, dissolveDays } = body
      const realName = realNameOf(account)
      if (realName.required && !realName.verifiedAt)
        throw new Decline(403, say('请先完成实名认证', 'Verify your name first'), 'real_name_required')
      if (members.length + agents.length === 0)
        throw new ShapeError('body names neither people nor colleagues')
      if ((groupKind === 'org') !== (orgId !== undefined))
        throw new ShapeError('body.orgId belongs to a group of an organisation')
      if ((groupKind === 'temp') !== (dissolveDays !== undefined))
        throw new ShapeError('body.dissolveDays belongs to a temporary group')
      const chat = chatsOf(world).group([account.name, ...members.map((name) => personIn(visit, name))], {
        title,
        agents: agents.map((id) => agentOf(visit, id)),
        ...(orgId && { orgId }),
        ...(dissolveDays !== undefined && { dissolveAt: dissolveTime(visit, dissolveDays) }),
      })
      announceGroup(visit, chat)
      return { conv: chat.id }
    },
  ),

  'POST /app/im/groups/:conv/title': signedIn({ body: object({ title: text }) }, (visit) => {
    demandRole(visit, 'owner')
    return change(visit, visit.body)
  }),
  'POST /app/im/groups/:conv/announcement': signedIn({ body: object({ text: anyText }) }, (visit) => {
    demandRole(visit, 'owner', 'admin')
    return change(visit, { announcement: visit.body.text })
  }),
  'POST /app/im/groups/:conv/voice-auto-agent': signedIn({ body: object({ enabled: flag }) }, (visit) => {
    const { agents } = groupOf(visit).group
    if (!agents.some(({ owner }) => owner === visit.account.name)) demandRole(visit, 'owner', 'admin')
    return change(visit, { voiceAutoAgent: visit.body.enabled })
  }),
  'POST /app/im/groups/:conv/dissolve': signedIn({ body: object({ days: count }) }, (visit) => {
    demandRole(visit, 'owner')
    const { days } = visit.body
    const notice = `${visit.account.name} 把群解散时间改为 ${days} 天后`
    return change(visit, { dissolveAt: dissolveTime(visit, days) }, notice)
  }),

  'POST /app/im/groups/:conv/invite': signedIn({ body: object({ username: text }) }, (visit) => {
    const chat = groupOf(visit)
    const name = personIn(visit, visit.body.username)
    if (chat.members.some(({ username }) => username === name)) return { ok: true }
    chatsOf(visit.world).join(chat, name)
    return announce(visit, chat, `${visit.account.name} 邀请 ${name} 加入群聊`)
  }),

  'POST /app/im/groups/:conv/kick': signedIn({ body: object({ username: text }) }, (visit) => {
    const chat = demandRole(visit, 'owner', 'admin')
    const { username } = visit.body
    if (memberNamed(visit, chat, username).role !== 'member') demandRole(visit, 'owner')
    return remove(visit, chat, username, `${username} 被移出群聊`)
  }),

  'POST /app/im/groups/:conv/agents': signedIn({ body: object({ colleagueId: text }) }, (visit) => {
    const chat = groupOf(visit)
    const agent = agentOf(visit, visit.body.colleagueId)
    const { agents } = chat.group
    if (agents.some(({ colleagueId }) => colleagueId === agent.colleagueId)) return { ok: true }
    agents.push(agent)
    announceAgent(visit, chat, agent)
    chatsOf(visit.world).tell(chat, 'group-agents')
    return { ok: true }
  }),

  'DELETE /app/im/groups/:conv/agents/:id': signedIn({}, (visit) => {
    const chat = groupOf(visit)
    const agent = chat.group.agents.find(({ colleagueId }) => colleagueId === visit.path.id)
    if (!agent) throw new Decline(404, visit.say('没有这位 AI 同事', 'No such AI colleague'))
    if (agent.owner !== visit.account.name) demandRole(visit, 'owner')
    chat.group.agents = chat.group.agents.filter((other) => other !== agent)
    chatsOf(visit.world).tell(chat, 'group-agents')
    return { ok: true }
  }),

  'DELETE /app/im/groups/:conv': signedIn({}, (visit) => {
    chatsOf(visit.world).dissolve(demandRole(visit, 'owner'))
    return { ok: true }
  }),

  'POST /app/im/groups/:conv/leave': signedIn({}, (visit) =>
    remove(visit, groupOf(visit), visit.account.name, `${visit.account.name} 退出了群聊`),
  ),

  'POST /app/im/groups/:conv/role': signedIn(
    { body: object({ username: text, role: oneOf('admin', 'member') }) },
    (visit) => {
      const chat = demandRole(visit, 'owner')
      const { username, role } = visit.body
      memberNamed(visit, chat, username).role = role
      return announce(visit, chat, `${username} ${role === 'admin' ? '被设为' : '被取消'}管理员`)
    },
  ),

  'POST /app/im/groups/:conv/transfer': signedIn({ body: object({ username: text }) }, (visit) => {
    const chat = demandRole(visit, 'owner')
    const heir = memberNamed(visit, chat, visit.body.username)
    memberOf(chat, visit.account).role = 'member'
    heir.role = 'owner'
    return announce(visit, chat, `群主已转让给 ${visit.body.username}`)
  }),
}

type GroupVisit = SignedInVisit<unknown, unknown>

function groupOf(visit: GroupVisit) {
  const chat = chatOf(visit, visit.path.conv!)
  if (!chat.group) throw new ShapeError(`${chat.id} is no group`)
  return chat as Chat & { group: Group }
}

/** The group, unless whoever asks has no such part in it. */
function demandRole(visit: GroupVisit, ...roles: Member['role'][]) {
  const chat = groupOf(visit)
  if (roles.includes(memberOf(chat, visit.account).role)) return chat
  const refusal = roles.includes('admin')
    ? visit.say('只有群主或管理员可以这样做', 'Only owners and admins can do this')
    : visit.say('只有群主可以这样做', 'Only the owner can do this')
  throw new Decline(403, refusal)
}

function memberNamed({ say }: GroupVisit, { members }: Chat, name: string) {
  const member = members.find(({ username }) => username === name)
  if (!member) throw new Decline(404, say('群里没有这个人', 'Nobody in this group has that name'))
  return member
}

/** A person, or a bot by its name. */
function personIn({ say, world }: GroupVisit, name: string) {
  const account = writerNamed(world, name)
  if (!account) throw new Decline(404, say('没有这个用户', 'No such user'), 'user_unknown')
  return account.name
}

function agentOf({ account, say }: GroupVisit, id: string): GroupAgent {
  const colleague = account.computers.flatMap(colleaguesOf).find((candidate) => candidate.id === id)
  if (!colleague) throw new Decline(404, say('没有这位 AI 同事', 'No such AI colleague'))
  const { name, title, avatar } = colleague
  return { colleagueId: id, name, title, avatar, owner: account.name }
}

function dissolveTime({ world }: GroupVisit, days: number) {
  if (days < 1 || days > 365) throw new ShapeError('a temporary group lives for 1 to 365 days')
  return world.clock.now() + days * dayMs
}

function change(visit: GroupVisit, fields: Partial<Group>, notice?: string) {
  const chat = groupOf(visit)
  Object.assign(chat.group, fields)
  return notice ? announce(visit, chat, notice) : tellOf(visit, chat)
}

/** Somebody goes; a group whose owner has gone belongs to the next one. */
function remove(visit: GroupVisit, chat: Chat, name: string, notice: string) {
  const { role } = memberNamed(visit, chat, name)
  chatsOf(visit.world).leave(chat, name)
  chatsOf(visit.world).tell(chat, 'conv', {}, [name])
  announce(visit, chat, notice)
  const [heir] = chat.members
  if (role === 'owner' && heir) {
    heir.role = 'owner'
    announce(visit, chat, `群主已移交给 ${heir.username}`)
  }
  return { ok: true }
}

function announceGroup(visit: GroupVisit, chat: Chat) {
  const { name } = visit.account
  const guests = chat.members.slice(1).map(({ username }) => username)
  const { title, agents } = chat.group!
  const invited = guests.length > 0 ? `，邀请 ${guests.join('、')} 加入` : ''
  announce(visit, chat, `${name} 创建了群聊「${title}」${invited}`)
  for (const agent of agents) announceAgent(visit, chat, agent)
}

function announceAgent(visit: GroupVisit, chat: Chat, agent: GroupAgent) {
  const how = `@${agent.name} 就能让它回复（只有 ${agent.owner} 的 @ 有效）`
  announce(visit, chat, `${visit.account.name} 把电子同事「${agent.name}」拉进了群聊 —— ${how}`)
}

/** Says in the group itself what happened, in words that phones translate. */
function announce({ account, world }: GroupVisit, chat: Chat, notice: string) {
  chatsOf(world).post(chat, { sender: account.name, type: 'system', body: notice })
  return { ok: true }
}

function tellOf({ world }: GroupVisit, chat: Chat) {
  chatsOf(world).tell(chat, 'conv')
  return { ok: true }
}
