/*
 * Keeps the background work of one computer: services, prefilled with one that runs and one that
 * has exited, and monitors, which start out empty. The count of hits, the time left and most log
 * lines aren't stored but worked out from the computer's clock on every read. Services are
 * addressed by their plain id, monitors by "monitor:" and theirs. Starting or stopping something
 * changes the lists first and then sends a '__bgtasks__' notification.
 */
import { randomUUID } from 'node:crypto'
import type { Computer } from '../computer/computer.ts'
import { filesOf } from '../computer/files.ts'
import { stateOf } from '../core/stateOf.ts'

interface Owner {
  sessionId: string
  world: string
}

interface Service extends Owner {
  id: string
  label: string
  alive: boolean
  /**
   * Absent while the service is alive. A stop from here sets 'stopped' and leaves exitCode unset.
   */
  goneReason?: 'stopped' | 'exited'
  exitCode?: number
  startedAt: number
  purpose: string
  lifetime: 'persistent' | 'session'
  pid: number
  cwd: string
  log: string
}

/** Watches something for the assistant and wakes it when that changes. */
interface Monitor extends Owner {
  id: string
  why: string
  source: string
  startedAt: number
}

const minute = 60_000
const monitorMs = 30 * minute
const hitEveryMs = 4000
const mostWakes = 5

/** What the assistant left running on a computer. */
export class Programs {
  #services: Service[]
  #monitors: Monitor[] = []

  constructor(private readonly computer: Computer) {
    const now = computer.clock.now()
    const cwd = filesOf(computer).inHome('projects/notes-app')
    this.#services = [
      {
        id: 'svc-notes',
        label: 'npm start',
        alive: true,
        startedAt: now - 26 * minute,
        sessionId: 'workspace-main',
        world: 'workspace',
        purpose: '开发服务器',
        lifetime: 'persistent',
        pid: 4812,
        cwd,
        log: 'notes-app listening on 3000\n',
      },
      {
        id: 'svc-load',
        label: 'node load.js',
        alive: false,
        goneReason: 'exited',
        exitCode: 1,
        startedAt: now - 95 * minute,
        sessionId: 'workspace-load',
        world: 'workspace',
        purpose: '压测',
        lifetime: 'session',
        pid: 4377,
        cwd,
        log: 'connect ECONNREFUSED 127.0.0.1:3001\n',
      },
    ]
  }

  /**
   * Hands out copies without the log, so the list stays small and a caller who changes a copy
   * leaves the service as it is. The log has its own method.
   */
  get services() {
    return this.#services.map(({ log: _, ...service }) => service)
  }

  /**
   * A monitor started 10 minutes ago has 1,200,000 ms left and 150 hits. At 30 minutes the rest
   * reaches 0 and stays there; the entry remains until it is stopped.
   */
  get monitors() {
    const now = this.computer.clock.now()
    return this.#monitors.map(({ startedAt, ...monitor }) => ({
      ...monitor,
      kind: 'monitor',
      remainingMs: Math.max(0, startedAt + monitorMs - now),
      hits: this.#hits(startedAt),
      wakesUsed: 0,
      maxWakes: mostWakes,
    }))
  }

  /**
   * Returns the bare id. To stop this monitor or read its log, a caller has to put "monitor:" in
   * front of it.
   */
  watch(owner: Owner, why: string, source: string) {
    const id = randomUUID().slice(0, 8)
    const { sessionId, world } = owner
    this.#monitors.push({ sessionId, world, id, why, source, startedAt: this.computer.clock.now() })
    this.computer.notify('__bgtasks__', {})
    return id
  }

  /**
   * A stopped monitor leaves its list, while a stopped service stays in it as no longer alive, so
   * its log can still be read until it is cleared. An unknown id or a service that has already
   * ended changes nothing and notifies nobody.
   */
  stop(id: string) {
    const monitor = this.#monitor(id)
    const service = this.#services.find((candidate) => candidate.id === id)
    if (monitor) this.#monitors = this.#monitors.filter((other) => other !== monitor)
    else if (service?.alive) Object.assign(service, { alive: false, goneReason: 'stopped' })
    else return { stopped: false, reason: 'not running' }
    this.computer.notify('__bgtasks__', {})
    return { stopped: true, ...(service && { pid: service.pid }) }
  }

  log(id: string) {
    const now = this.computer.clock.now()
    const monitor = this.#monitor(id)
    const service = this.#services.find((candidate) => candidate.id === id)
    if (monitor) return linesOf(this.#hits(monitor.startedAt), (i) => `[${i}] POST /notes 201`)
    if (!service) return ''
    // Only a living service gets lines added to its stored log, one for each full minute: 26
    // minutes after the start there are 26. The count ends at 60, so the text can't grow without
    // limit.
    const minutes = service.alive ? Math.floor((now - service.startedAt) / minute) : 0
    return service.log + linesOf(Math.min(minutes, 60), (i) => `[${i} min] GET / 200`)
  }

  /** Those of one conversation, or all. */
  clearFinished({ sessionId, world }: Partial<Owner>) {
    // Living services are kept. With a sessionId, a finished one goes only if both session and
    // world match; without one, all finished ones go.
    this.#services = this.#services.filter(
      (service) =>
        service.alive || (sessionId && (service.sessionId !== sessionId || service.world !== world)),
    )
  }

  /**
   * Counts full intervals only: 10 seconds after the start, 10,000 / 4000 gives 2 hits.
   */
  #hits = (startedAt: number) => Math.floor((this.computer.clock.now() - startedAt) / hitEveryMs)

  /** A monitor is called "monitor:" and its id where services are spoken of. */
  #monitor = (id: string) => this.#monitors.find((monitor) => id === `monitor:${monitor.id}`)
}

const linesOf = (count: number, line: (number: number) => string) =>
  Array.from({ length: count }, (_, i) => `${line(i + 1)}\n`).join('')

export const programsOf = stateOf((computer: Computer) => new Programs(computer))
