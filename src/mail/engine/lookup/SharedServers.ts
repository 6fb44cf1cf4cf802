import type { MailAccountDirectory, ManualProfileSnapshot } from '../../accounts/MailAccountDirectory.ts'

type Readings = Map<string, Promise<ManualProfileSnapshot>>

/** Servers entered by hand that follow the user. The relay is asked for them once between two looks at the list. */
export class SharedServers {
  readonly #read: Readings = new Map()
  readonly #former: Readings = new Map()

  constructor(private readonly directory: () => Pick<MailAccountDirectory, 'readManualProfileSnapshot'>) {}

  read(id: string): Promise<ManualProfileSnapshot> {
    const known = this.#read.get(id)
    if (known) return known
    const reading = this.directory().readManualProfileSnapshot(id)
    this.#read.set(id, reading)
    reading.catch(() => {
      for (const readings of [this.#read, this.#former]) if (readings.get(id) === reading) readings.delete(id)
    })
    return reading
  }

  /** What was known before the last look at the list will do for mail that the phone has: nobody waits for the relay. */
  lastKnown(id: string): Promise<ManualProfileSnapshot> {
    const reading = this.read(id)
    return this.#former.get(id) ?? reading
  }

  /** Other devices may have changed them. */
  outdate() {
    for (const [id, reading] of this.#read) this.#former.set(id, reading)
    this.#read.clear()
  }

  /** They were changed here. */
  forget = () => {
    this.#read.clear()
    this.#former.clear()
  }
}
