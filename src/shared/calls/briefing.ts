/*
 * Checks what a computer replied and rebuilds it as one of three kinds of briefing, told apart by
 * `basis` and `world`. The version, background, history and counts are read first, as all three
 * share them; `workspaceBriefing` adds the persona and its state. One part out of form and the
 * whole reply gives undefined, but missing facts read as an empty record. Fields that aren't named
 * here don't reach the result.
 */
import { definedFields } from '../definedFields.ts'
import { countOf, isRecord } from '../records.ts'
import { countCodePoints, firstCodePoints } from '../text/codePoints.ts'

const personaStates = ['ok', 'absent', 'empty', 'unreadable', 'truncated'] as const
const personaLimit = 2000
const reasonLimit = 200

export interface BriefingTurn {
  role: 'user' | 'assistant'
  text: string
}

interface BriefingCounts {
  own: number
  omitted: number
  unreadable: number
}

interface Briefing {
  v: 1
  /** A summary for the voice model. */
  background: string
  history: BriefingTurn[]
}

/** For a call with a colleague. */
interface PlainBriefing extends Briefing {
  basis?: undefined
  facts: BriefingCounts & { identity?: 'missing'; identityReason?: string }
}

/** For a call with a coding session. */
interface RecallBriefing extends Briefing {
  basis: 'recall'
  world?: undefined
  facts: BriefingCounts & { recalled: number }
}

/** For a call with the assistant of a computer. */
interface WorkspaceRecallBriefing extends Briefing {
  basis: 'recall'
  world: 'workspace'
  persona?: string
  facts: BriefingCounts & {
    recalled: number
    persona?: (typeof personaStates)[number]
    recall?: 'unreadable'
  }
}

/** What a computer prepares for a call. */
export type CallBriefing = PlainBriefing | RecallBriefing | WorkspaceRecallBriefing

export function parseCallBriefing(reply: unknown): CallBriefing | undefined {
  if (!isRecord(reply) || reply.v !== 1 || typeof reply.background !== 'string') return undefined
  const history = readHistory(reply.history)
  const facts = isRecord(reply.facts) ? reply.facts : {}
  if (!history) return undefined
  const briefing = { v: 1, background: reply.background, history } as const
  const counts = {
    own: countOf(facts.own),
    omitted: countOf(facts.omitted),
    unreadable: countOf(facts.unreadable),
  }
  // Without a basis, a world makes no sense and the reply is refused; a missing identity is noted
  // in this kind only.
  if (reply.basis === undefined) {
    return reply.world === undefined
      ? { ...briefing, facts: { ...counts, ...missingIdentity(facts) } }
      : undefined
  }
  if (reply.basis !== 'recall') return undefined
  const recalled = { ...counts, recalled: countOf(facts.recalled) }
  if (reply.world === undefined) return { ...briefing, basis: 'recall', facts: recalled }
  return reply.world === 'workspace' ? workspaceBriefing(briefing, recalled, reply.persona, facts) : undefined
}

function workspaceBriefing(
  briefing: Briefing,
  counts: BriefingCounts & { recalled: number },
  persona: unknown,
  facts: Record<string, unknown>,
): WorkspaceRecallBriefing | undefined {
  // The limit counts code points, so an emoji stored as two UTF-16 units counts once.
  const isPersona = typeof persona === 'string' && countCodePoints(persona) <= personaLimit
  // Gives undefined both for a missing state and for an unknown one; the comparison with the
  // original below tells them apart. A missing one passes, while "lost" would refuse the briefing.
  const state = personaStates.find((name) => name === facts.persona)
  const recall = facts.recall === 'unreadable' ? 'unreadable' : undefined
  // A persona that is too long or no string refuses the briefing. A blank one passes, but is left
  // out of the result.
  if (persona !== undefined && !isPersona) return undefined
  if (facts.persona !== state || facts.recall !== recall) return undefined
  return {
    ...briefing,
    basis: 'recall',
    world: 'workspace',
    ...(isPersona && persona.trim() && { persona }),
    facts: { ...counts, ...definedFields({ persona: state, recall }) },
  }
}

function missingIdentity({ identity, identityReason }: Record<string, unknown>) {
  if (identity !== 'missing') return {}
  // Trimmed before it is cut, so that blanks at the start don't use up the 200 code points. A
  // reason that is blank or no string is left out.
  const reason = typeof identityReason === 'string' && firstCodePoints(identityReason.trim(), reasonLimit)
  return { identity, ...(reason && { identityReason: reason }) } as const
}

/** The turns alternate, the user's first, and come in pairs. */
function readHistory(value: unknown): BriefingTurn[] | undefined {
  if (!Array.isArray(value) || value.length % 2) return undefined
  const turns: BriefingTurn[] = []
  for (const entry of value) {
    // The turns read so far give the role that must come next: 0 asks for the user, 1 for the
    // assistant. An empty list is a valid history.
    const role = turns.length % 2 ? 'assistant' : 'user'
    if (!isRecord(entry) || entry.role !== role || typeof entry.text !== 'string') return undefined
    turns.push({ role, text: entry.text })
  }
  return turns
}
