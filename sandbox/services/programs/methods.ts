import type { Computer } from '../../computer/computer.ts'
import { type Methods, world } from '../../computer/method.ts'
import { optional, params, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'

interface Service {
  id: string
  label: string
  alive: boolean
  goneReason?: 'stopped'
  startedAt: number
  sessionId: string
  world: 'workspace'
  purpose: string
  lifetime: 'persistent'
  pid: number
  cwd: string
}

const servicesOf = stateOf((computer: Computer): { list: Service[] } => ({
  list: [
    {
      id: 'svc-notes',
      label: 'npm start',
      alive: true,
      startedAt: computer.clock.now() - 26 * 60_000,
      sessionId: 'workspace-main',
      world: 'workspace',
      purpose: '开发服务器',
      lifetime: 'persistent',
      pid: 4812,
      cwd: `${computer.homeDir}/projects/notes-app`,
    },
  ],
}))

/** Programs that the assistant left running. */
export const serviceMethods: Methods = {
  'services.list': (call) => {
    params(call, { world })
    const services = servicesOf(call.computer).list
    return call.computer.old ? services : { services, monitors: [] }
  },

  'services.stop': (call) => {
    const { id } = params(call, { id: text, world })
    const service = servicesOf(call.computer).list.find((candidate) => candidate.id === id)
    if (!service?.alive) return { stopped: false, reason: 'not running' }
    Object.assign(service, { alive: false, goneReason: 'stopped' })
    return { stopped: true, pid: service.pid }
  },

  'services.log': (call) => {
    const { id } = params(call, { id: text, world })
    const service = servicesOf(call.computer).list.find((candidate) => candidate.id === id)
    if (!service) return { text: '' }
    const minutes = Math.floor((call.computer.clock.now() - service.startedAt) / 60_000)
    const lines = Array.from({ length: Math.min(minutes, 60) }, (_, i) => `[${i + 1} min] GET / 200`)
    return { text: ['notes-app listening on 3000', ...lines].join('\n') }
  },

  'services.clearFinished': (call) => {
    params(call, { sessionId: optional(text), world })
    const services = servicesOf(call.computer)
    services.list = services.list.filter(({ alive }) => alive)
  },

  'preview.detect': (call) => {
    params(call, { world })
    const now = call.computer.clock.now()
    const isServing = servicesOf(call.computer).list.some(({ alive }) => alive)
    return { servers: isServing ? [{ port: 3000, url: 'http://localhost:3000', lastSeen: now }] : [] }
  },
}
