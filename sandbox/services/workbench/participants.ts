import { object, oneOf, ShapeError, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { botNamed } from '../people/bots.ts'
import type { GroupChat, Participant } from './records.ts'

export const participant = object({ kind: oneOf('ai', 'bot', 'human'), id: text })

/** Somebody of a group by their account. */
export function memberCalled(world: World, username: string): Participant & { name: string } {
  const bot = botNamed(world, username)
  return bot
    ? { kind: 'bot', id: bot.id, name: username }
    : { kind: 'human', id: `member-${username}`, name: username }
}

export const participantsOf = (world: World, { group, members }: GroupChat) => [
  ...members.map(({ username }) => memberCalled(world, username)),
  ...group.agents.map(({ colleagueId, name }) => ({ kind: 'ai' as const, id: colleagueId, name })),
]

export const participantNamed = (world: World, chat: GroupChat, { id, kind }: Participant) =>
  participantsOf(world, chat).find((one) => one.id === id && one.kind === kind)

/** Refuses somebody who doesn't take part in the group. */
export function checkParticipants(world: World, chat: GroupChat, named: readonly Participant[]) {
  for (const one of named)
    if (!participantNamed(world, chat, one))
      throw new ShapeError(`${one.kind} ${one.id} doesn't take part in this group`)
}

/** As results tell who made them. */
export const saverOf = ({ id, kind }: Participant) => (kind === 'ai' ? `agent:${id}` : id)

/** As live work tells who does it. */
export const workerOf = ({ id, kind }: Participant) => (kind === 'bot' ? `bot:${id}` : id)

export const participantAt = (worker: string): Participant =>
  worker.startsWith('bot:') ? { kind: 'bot', id: worker.slice(4) } : { kind: 'ai', id: worker }

/** The account that decides what a colleague may do. */
export const ownerOf = ({ group }: GroupChat, colleagueId: string) =>
  group.agents.find((agent) => agent.colleagueId === colleagueId)?.owner
