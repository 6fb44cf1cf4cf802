import type { Computer } from '../../computer/computer.ts'
import { type Methods, world } from '../../computer/method.ts'
import { anyText, count, params, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

const longestPersona = 8000

interface Mind {
  memories: { id: string; text: string; kind: string; source?: string }[]
  persona: string
}

export const mindOf = stateOf(
  (_: Computer): Mind => ({
    memories: [
      { id: 'm1', text: '周报写成三行以内，先说结果。', kind: 'preference' },
      { id: 'm2', text: '项目 notes-app 用 npm start 启动。', kind: 'fact', source: 'review' },
      { id: 'm3', text: 'Prefers metric units.', kind: 'preference', source: 'review' },
    ],
    persona: '说话简短，先给结论。不确定时直说。',
  }),
)

/** What the computer's assistant remembers, who it is, and where else it can be reached. */
export const memoryMethods: Methods = {
  'memory.list': (call) => {
    const { limit } = params(call, { limit: count, world })
    const { memories } = mindOf(call.computer)
    return { entries: memories.slice(0, limit), total: memories.length, semantic: true, health: {} }
  },

  'memory.search': (call) => {
    const query = params(call, { query: text, world }).query.toLowerCase()
    return {
      entries: mindOf(call.computer).memories.filter((entry) => entry.text.toLowerCase().includes(query)),
    }
  },

  'memory.delete': (call) => {
    const { id } = params(call, { id: text, world })
    const mind = mindOf(call.computer)
    const kept = mind.memories.filter((entry) => entry.id !== id)
    const removed = kept.length < mind.memories.length
    mind.memories = kept
    return { removed }
  },

  'persona.get': (call) => {
    params(call, { world })
    return { text: mindOf(call.computer).persona, max: longestPersona }
  },

  'persona.save': (call) => {
    const persona = params(call, { text: anyText, world }).text
    if (persona.length > longestPersona) return { ok: false, error: `人格最多 ${longestPersona} 字` }
    mindOf(call.computer).persona = persona
    return { ok: true }
  },

  'channels.list': (call) => {
    params(call, { world })
    const lastPollAt = call.computer.clock.now() - 40_000
    return { channels: [{ id: 'mail', enabled: true, connected: true, lastPollAt }] }
  },
}
