/*
 * Keeps the choice of a computer and a folder on it, and asks that computer whether the folder is
 * empty. Each choice is written both to the store and to the saved choices, from which the
 * constructor restores it. A restored folder isn't ready until `recheck` or `pick` has looked into
 * it.
 */
import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { Choices } from './choices.ts'

const timeoutMs = 15_000

/** The computer and folder in which a colleague is going to live. */
export interface FolderTarget {
  hostId: string
  cwd: string
  /** The folder was looked into and is empty. */
  ready: boolean
}

interface View extends FolderTarget {
  isChecking: boolean
  error: string
}

/** Chooses a computer and an empty folder on it. */
export class TargetFolder extends Store<View> {
  /**
   * Raised by each new choice, so that an answer to an earlier one can be told apart.
   */
  #newest = 0

  constructor(
    private readonly ctl: ComputerController,
    private readonly choices: Pick<Choices, 'get' | 'set'>,
  ) {
    // The defaults stand in for choices that were never saved.
    const [hostId = '', cwd = ''] = [choices.get('hostId'), choices.get('cwd')]
    super({ hostId, cwd, ready: false, isChecking: false, error: '' })
  }

  chooseHost = (hostId: string) => {
    if (hostId === this.snapshot().hostId) return
    // Outdates a check that is still running: if `pick` began as run 1, this makes it 2, and the
    // late answer about the former computer is dropped.
    this.#newest++
    this.choices.set({ hostId, cwd: '' })
    this.change({ hostId, cwd: '', ready: false, isChecking: false, error: '' })
  }

  pick = async (cwd: string) => {
    const { hostId } = this.snapshot()
    const run = ++this.#newest
    const isSame = sameSignIn(this.ctl)
    const isWanted = () => run === this.#newest && isSame()
    this.choices.set({ cwd })
    this.change({ cwd, ready: false, isChecking: true, error: '' })
    try {
      const path = await this.#emptyFolder(hostId, cwd)
      if (!isWanted()) return
      this.choices.set({ cwd: path })
      // The path is the one the computer answered with, which may be spelled differently from what
      // was picked.
      this.change({ cwd: path, ready: true, isChecking: false })
    } catch (error) {
      // The folder stays chosen but not ready, which is what lets `recheck` try it again.
      if (isWanted()) this.change({ isChecking: false, error: errorMessage(error) })
    }
  }

  /** Looks again into a folder that was chosen earlier, or that couldn't be read. */
  recheck = () => {
    const { cwd, isChecking, ready } = this.snapshot()
    if (cwd && !ready && !isChecking) void this.pick(cwd)
  }

  async #emptyFolder(host: string, path: string) {
    const listing = await computerOf(this.ctl, host).command('fs.list', { path }, timeoutMs)
    if (!isRecord(listing) || !Array.isArray(listing.entries) || typeof listing.path !== 'string')
      throw new Error('无法确认目录内容，请重新选择。')
    if (listing.entries.length > 0) throw new Error('请选择空文件夹，避免覆盖已有文件。')
    return listing.path
  }
}
