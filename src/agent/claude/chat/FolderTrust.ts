import { Store } from '#shared/Store.ts'
import type { ClaudeComputer } from './ClaudeComputer.ts'

/** Asks before the first session works in a folder that nobody has vouched for. */
export class FolderTrust extends Store<{ isAsking: boolean }> {
  #answer: ((trusts: boolean) => void) | undefined

  constructor(private readonly computer: Pick<ClaudeComputer, 'trust' | 'trusts'>) {
    super({ isAsking: false })
  }

  /** Whether a session may begin there. */
  async ensure(cwd: string) {
    if (await this.computer.trusts(cwd)) return true
    const trusts = await new Promise<boolean>((resolve) => {
      this.#answer = resolve
      this.change({ isAsking: true })
    })
    if (trusts) await this.computer.trust(cwd)
    return trusts
  }

  answer = (trusts: boolean) => {
    this.change({ isAsking: false })
    this.#answer?.(trusts)
  }
}
