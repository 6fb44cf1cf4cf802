import type { Computer } from '../../computer/computer.ts'
import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'

export interface Colleague {
  id: string
  name: string
  title: string
  avatar: string
  persona: string
  sessionId: string
  hostId: string
  createdAt: number
  updatedAt: number
  kbIds?: string[]
  pinnedAt?: number
  groupId?: string
  /** The office's own assistant. */
  kind?: 'oa'
  skills?: { name: string; description: string }[]
  /** They are on their way to another computer. */
  migration?: {
    id: string
    state: 'committed' | 'prepared'
    sourceHostId: string
    targetHostId: string
    sessionId: string
  }
}

const people = [
  {
    id: 'col-mia',
    name: '小满',
    title: '周报和文案',
    avatar: '🌾',
    persona: '说话轻快，先说结果。',
    sessionId: 'colleague-mia',
    skills: [{ name: '周报模板', description: '结论、三张表、下周要盯的事' }],
  },
  {
    id: 'col-leo',
    name: 'Leo',
    title: 'Testing',
    avatar: '🔍',
    persona: 'Looks at every screen twice and reports only what he saw.',
    sessionId: 'colleague-leo',
  },
]

/** The AI colleagues that live on a computer; only the first one has some from the beginning. */
export const colleaguesOf = stateOf((computer: Computer): Colleague[] => {
  const isFirst = computer === computer.account.computers.find(({ old }) => !old)
  if (!isFirst) return []
  return people.map((person) => ({
    ...person,
    hostId: computer.device,
    createdAt: Date.UTC(2026, 8, 1),
    updatedAt: Date.UTC(2026, 10, 20),
  }))
})

export interface Group {
  id: string
  name: string
  position: number
  updatedAt: number
}

/** By which an account sorts its colleagues. */
export const colleagueGroupsOf = stateOf((_: Account): Group[] => [])

/** All colleagues that the relay lists. */
export const rosterOf = ({ computers, inCloud }: Account): readonly Colleague[] =>
  [...computers, ...inCloud].flatMap(colleaguesOf)

/** Takes somebody off the list of the computer on which they live. */
export function removeColleague({ computers, inCloud }: Account, colleague: Colleague) {
  for (const colleagues of [...computers, ...inCloud].map(colleaguesOf))
    if (colleagues.includes(colleague)) colleagues.splice(colleagues.indexOf(colleague), 1)
}

/** Which computer has the conversation with the office's assistant; none until an order gives it to one. */
export const specialistOf = stateOf((account: Account) => ({
  id: 'oa',
  sessionId: `oa-${account.name}`,
  lease: undefined as { hostId: string; epoch: number } | undefined,
}))
