import { Store } from '#shared/Store.ts'
import { Pages } from '#shared/sync/Pages.ts'
import { Over } from '#ui/layers/Over.tsx'
import type { ResultsApi } from '../../api/resultsApi.ts'
import type { ResultVersion, WorkbenchResult } from '../../records/result.ts'
import { workbenchTr } from '../../texts/workbenchTr.ts'
import { readProblem } from './readProblem.ts'

interface View {
  /** As far as anybody here knows. */
  newest: WorkbenchResult
  /** An older one that is on screen in its place. */
  viewed: ResultVersion | undefined
  /** Why the version that was chosen there can't be shown. */
  problem: string
}

type Api = Pick<ResultsApi, 'version' | 'versions'>

/** Which version of a result is on screen. */
export class ShownVersion extends Store<View> {
  readonly history: Pages<ResultVersion>
  /** The list of all versions. */
  readonly choosing = new Over()
  /** Of the result that the history was loaded for. */
  #loadedFor: number | undefined
  #turn = 0

  constructor(
    private readonly api: Api,
    newest: WorkbenchResult,
  ) {
    super({ newest, viewed: undefined, problem: '' })
    this.history = new Pages<ResultVersion>({
      idOf: ({ revision }) => revision,
      fetch: async (cursor) => {
        const { nextCursor: next, versions: rows } = await api.versions(newest.id, { cursor })
        return { rows, ...(next !== undefined && { next }) }
      },
    })
    // What was chosen in a list that has closed isn't waited for.
    this.choosing.subscribe(() => this.#turn++)
  }

  /** The result as the list has it now, or as it came back from an edit. */
  learn = (result: WorkbenchResult) => {
    if (result.revision < this.snapshot().newest.revision) return
    this.change({ newest: result })
    if (this.choosing.snapshot().now) this.#loadHistory()
  }

  /** Somebody may have changed the result. An older relay doesn't tell its newest version. */
  sawRevision = async (revision?: number) => {
    const { newest } = this.snapshot()
    if (revision !== undefined && revision <= newest.revision) return
    const [version] = (await this.api.versions(newest.id, { limit: 1 })).versions
    if (version) this.learn(version)
  }

  /** Answers whether it is on screen now; fails with why it can't be. */
  viewResultVersion = async (revision: number): Promise<boolean> => {
    const turn = ++this.#turn
    const { id, revision: newest } = this.snapshot().newest
    if (revision === newest) {
      this.viewNewest()
      return true
    }
    const version = await this.api.version(id, revision).catch((error: unknown) => {
      if (turn === this.#turn) throw error
    })
    if (turn !== this.#turn) return false
    if (!version) throw new Error(workbenchTr('读取失败'))
    if (revision < this.snapshot().newest.revision) {
      this.change({ viewed: version })
      this.choosing.clear()
    } else {
      this.learn(version)
      this.viewNewest()
    }
    return true
  }

  /** Whatever is being loaded isn't wanted any more. */
  viewNewest = () => {
    this.#turn++
    this.change({ viewed: undefined })
    this.choosing.clear()
  }

  viewFromHistory = async (revision: number) => {
    this.change({ problem: '' })
    try {
      await this.viewResultVersion(revision)
    } catch (error) {
      this.change({ problem: readProblem(error) })
    }
  }

  openHistory = () => {
    this.change({ problem: '' })
    this.choosing.open(true)
    this.#loadHistory()
  }

  #loadHistory() {
    const { revision } = this.snapshot().newest
    if (revision === this.#loadedFor) return
    this.#loadedFor = revision
    void this.history.refresh()
  }
}
