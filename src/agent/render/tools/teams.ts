/*
 * Works out what the card of a started agent or team says. teamToolHeader builds the heading from
 * the arguments of the call, and parseTeamBadges reads from the output how each member did.
 */
import { isRecord } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'

export interface TeamToolHeader {
  glyph: string
  title: string
  sub: string
  members: string[]
}

const promptLimit = 80

/** The heading of a card for agents that the assistant starts; other tools have none. */
export function teamToolHeader(
  name: string,
  input: Readonly<Record<string, unknown>> = {},
  tr: Translate,
): TeamToolHeader | undefined {
  if (name === 'spawn_team') {
    // Anything but an array counts as no tasks. An entry that isn't a record becomes {}, so it is
    // still counted and gets the name agent.
    const tasks = Array.isArray(input.tasks) ? input.tasks.map((task) => (isRecord(task) ? task : {})) : []
    return {
      glyph: '👥',
      title: tr('智能体团队'),
      sub: `${tasks.length} ${tr('个并行子智能体')}`,
      members: tasks.map(({ label, agent_type }) => String(label ?? agent_type ?? 'agent')),
    }
  }
  if (name !== 'spawn_agent') return undefined
  const type = String(input.agent_type ?? 'general')
  const task = String(input.description ?? input.prompt ?? '').slice(0, promptLimit)
  return { glyph: '🤖', title: tr('子智能体'), sub: task ? `${type} · ${task}` : type, members: [] }
}

export type TeamBadge = '✓' | '⚡' | '✗'

/** How each member did, as the tool's output says. */
export function parseTeamBadges(output: string): Map<string, TeamBadge> {
  // Matches whole lines such as "## the reader ✓": two hashes, blanks, a name, blanks and one
  // badge.
  const lines = output.matchAll(/^##[\t\p{Zs}]+(\S(?:.*\S)?)[\t\p{Zs}]+([✓⚡✗])[\t\p{Zs}]*$/gmu)
  // For a repeated label the last badge wins, at the place of the first.
  return new Map(Array.from(lines, ([, label, badge]) => [label!, badge as TeamBadge]))
}
