import { isHostReplyError } from '../errors.ts'
import type { ControllerLink } from '../link.ts'

interface Choice {
  host: string
  method: string
  params: object
  /** The host couldn't take it for want of a link. */
  isOwed: boolean
}

/** Tells the selected host how the user wants it set, once more when it was out of reach. */
export class HostChoices {
  readonly #latest = new Map<string, Choice>()

  constructor(private readonly link: Pick<ControllerLink, 'command' | 'host'>) {}

  /** Settles, without fail, when the host has answered or can't. */
  async tell(method: string, params: object) {
    const { host } = this.link
    if (!host) return
    const choice = { host, method, params, isOwed: false }
    this.#latest.set(JSON.stringify([host, method]), choice)
    await this.#send(choice)
  }

  async catchUp(host: string) {
    const owed = [...this.#latest.values()].filter((choice) => choice.isOwed && choice.host === host)
    await Promise.all(owed.map(this.#send))
  }

  #send = async (choice: Choice) => {
    const { host, method, params } = choice
    choice.isOwed = false
    try {
      await this.link.command(method, params, undefined, host)
    } catch (error) {
      choice.isOwed = !isHostReplyError(error)
    }
  }

  /** The next user has other wishes. */
  clear() {
    this.#latest.clear()
  }
}
