import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { type CallSaveController, isListed } from './hostOfCall.ts'

type Ctl = Pick<CallSaveController, 'changes' | 'hosts' | 'reachOf'>

/** Tells when a computer is back that calls wait for. */
export class AwaitedComputers {
  #ctl: Ctl | undefined
  #unfollow = () => {}
  readonly #away = new Set<string>()

  constructor(
    private readonly hosts: () => readonly string[],
    private readonly onBack: () => void,
  ) {}

  follow(ctl: Ctl) {
    if (ctl !== this.#ctl) {
      this.#unfollow()
      this.#ctl = ctl
      this.#unfollow = ctl.changes.subscribe(this.#look)
    }
    this.#look()
  }

  #look = () => {
    const back = this.hosts().filter((host) => {
      if (this.#isThere(host)) return this.#away.delete(host)
      this.#away.add(host)
      return false
    })
    if (back.length > 0) this.onBack()
  }

  #isThere(host: string) {
    const ctl = this.#ctl
    return ctl?.reachOf(host) === 'there' && (isCloudHostId(host) || isListed(ctl, host))
  }
}
