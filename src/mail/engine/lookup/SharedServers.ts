import type { MailAccountDirectory, ManualProfileSnapshot } from '../../accounts/MailAccountDirectory.ts'

/** Servers entered by hand that follow the user. The relay is asked for them once between two looks at the list. */
export class SharedServers {
  readonly #read = new Map<string, Promise<ManualProfileSnapshot>>()

  constructor(private readonly directory: () => Pick<MailAccountDirectory, 'readManualProfileSnapshot'>) {}

  read(id: string): Promise<ManualProfileSnapshot> {
    const known = this.#read.get(id)
    if (known) return known
    const reading = this.directory().readManualProfileSnapshot(id)
    this.#read.set(id, reading)
    reading.catch(() => {
      if (this.#read.get(id) === reading) this.#read.delete(id)
    })
    return reading
  }

  forget = () => this.#read.clear()
}
