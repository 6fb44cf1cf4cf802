import type { Computer } from '../../computer/computer.ts'
import { stateOf } from '../../core/stateOf.ts'

const people = [
  {
    id: 'col-mia',
    name: '小满',
    title: '周报和文案',
    avatar: '🌾',
    persona: '说话轻快，先说结果。',
    sessionId: 'colleague-mia',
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

/** The AI colleagues that live on a computer. */
export const colleaguesOf = stateOf((computer: Computer) =>
  people.map((person) => ({
    ...person,
    hostId: computer.device,
    createdAt: Date.UTC(2026, 8, 1),
    updatedAt: Date.UTC(2026, 10, 20),
  })),
)
