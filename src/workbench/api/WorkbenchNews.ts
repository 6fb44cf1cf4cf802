import type { Surroundings } from '#im/data/surroundings.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { isLinked, type RelayStatus } from '#relay/socket/RelayConnection.ts'
import { Listeners } from '#shared/Listeners.ts'
import { laterLooks } from '#shared/sync/late.ts'

/** What may have changed in a group's workbench. Who is at work may always have. */
export interface WorkbenchChange {
  /** Results, tasks, spaces or what was said about them. */
  records: boolean
  /** Who takes part, or what they are called. */
  people: boolean
}

interface Source {
  onIm(listener: (event: ImEvent) => void): () => void
  onImStatus(listener: (status: RelayStatus) => void): () => void
}

const gatherMs = 350
const roundMs = 5000

const everything = { records: true, people: true }
const workOnly = { records: false, people: false }

const aboutPeopleAnywhere = ['friend', 'nickname', 'org', 'bots']
const aboutPeople = ['conv', 'group-agents']
/** Whoever is put out of the group may see nothing of it any more. */
const aboutRecords = ['conv', 'result-notification', 'workbench-tasks', 'workbenches']

/** Whether somebody of a group may have come, gone or got another name. */
const rosterNeedsRefresh = ({ conv, event = '' }: ImEvent, group: string) =>
  aboutPeopleAnywhere.includes(event) || (conv === group && aboutPeople.includes(event))

function changeOf(event: ImEvent, group: string): WorkbenchChange | undefined {
  const { conv, event: name = '' } = event
  const people = rosterNeedsRefresh(event, group)
  const records = conv === group && aboutRecords.includes(name)
  const isWork = name === 'bot-runtime' || (conv === group && name === 'agent-status')
  return people || records || isWork ? { records, people } : undefined
}

/**
 * Tells whoever listens what may have changed in a group: after word of the relay, after an outage, and every few
 * seconds while somebody sees the page. What comes in bursts is told once.
 */
export class WorkbenchNews {
  readonly #listeners = new Listeners<[WorkbenchChange]>()
  #unfollow: (() => void) | undefined
  #gathered: WorkbenchChange | undefined
  readonly #lookLater

  constructor(
    private readonly conv: string,
    private readonly source: Source,
    private readonly surroundings: Pick<Surroundings, 'clock' | 'isHidden' | 'onSeen'>,
  ) {
    const { clock } = surroundings
    this.#lookLater = {
      records: laterLooks(clock, () => this.#gather({ records: true, people: false })),
      people: laterLooks(clock, () => this.#gather({ records: false, people: true })),
    }
  }

  on = (listener: (change: WorkbenchChange) => void) => {
    const stop = this.#listeners.add(listener)
    this.#unfollow ??= this.#follow()
    return () => {
      stop()
      if (this.#listeners.any()) return
      this.#unfollow?.()
      this.#unfollow = undefined
    }
  }

  /** For what the app itself has changed, or had changed by the assistant. */
  tell = (change: WorkbenchChange = everything) => {
    this.#gather(change)
    if (change.records) this.#lookLater.records()
    if (change.people) this.#lookLater.people()
  }

  #gather(change: WorkbenchChange) {
    if (this.#gathered) {
      const { people, records } = this.#gathered
      this.#gathered = { records: records || change.records, people: people || change.people }
      return
    }
    this.#gathered = change
    this.surroundings.clock.after(gatherMs, () => {
      const gathered = this.#gathered ?? change
      this.#gathered = undefined
      this.#listeners.tell(gathered)
    })
  }

  #follow() {
    const { clock, isHidden, onSeen } = this.surroundings
    let wasOnline = true
    const stops = [
      this.source.onIm((event) => {
        const change = changeOf(event, this.conv)
        if (change) this.tell(change)
      }),
      this.source.onImStatus((status) => {
        const isOnline = isLinked(status)
        if (isOnline && !wasOnline) this.tell()
        wasOnline = isOnline
      }),
      clock.every(roundMs, () => isHidden() || this.tell(workOnly)),
      onSeen(() => this.tell(workOnly)),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }
}
