import type { GroupRosterEntry } from '../people/groupRosterLoader.ts'
import { type ParticipantRef, saverKeyOf } from '../records/fields.ts'
import type { WorkbenchResult } from '../records/result.ts'

export interface ResultCreator extends ParticipantRef {
  /** Empty when nobody here knows it. */
  name: string
}

const agentPrefix = 'agent:'

/** Who made a result, as far as the group's roster and the result itself tell. */
export function creatorOf(
  { createdBy, createdName }: Pick<WorkbenchResult, 'createdBy' | 'createdName'>,
  members: readonly GroupRosterEntry[],
): ResultCreator {
  const member = members.find((candidate) => saverKeyOf(candidate) === createdBy)
  if (member) return { kind: member.kind, id: member.id, name: member.name || createdName }
  const isAi = createdBy.startsWith(agentPrefix)
  const id = isAi ? createdBy.slice(agentPrefix.length) : createdBy
  return { kind: isAi ? 'ai' : 'human', id, name: createdName }
}
