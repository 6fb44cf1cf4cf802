/** Something that the app sent and the documented protocol doesn't know. */
interface Fault {
  at: number
  /** The account that sent it, where one is known. */
  account?: string
  /** "GET /account/me", "frame to-host", "command config.get". */
  where: string
  what: string
}

export class Faults {
  #list: Fault[] = []

  note(where: string, what: string, account?: string) {
    this.#list.push({ at: Date.now(), where, what, ...(account && { account }) })
  }

  /** All faults, or those of one account. */
  list(account?: string) {
    return this.#list.filter((fault) => !account || fault.account === account)
  }

  clear(account?: string) {
    this.#list = account ? this.#list.filter((fault) => fault.account !== account) : []
  }
}
