import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { Store } from '#shared/Store.ts'
import { readProblem } from './readProblem.ts'

interface View {
  /** Something that the user has done is being carried out. */
  isBusy: boolean
  /** What went wrong last with such a thing. */
  problem: { text: string; wasPost: boolean } | undefined
}

/** What somebody does at a result, one thing after another. */
export class DetailActs extends Store<View> {
  readonly #inTurn = oneAfterAnother()

  constructor() {
    super({ isBusy: false, problem: undefined })
  }

  /** Does nothing while something else is under way. */
  runDetailAction = async (action: () => Promise<unknown>, wasPost = false) => {
    if (!this.snapshot().isBusy) await this.runLater(action, wasPost)
  }

  /** Waits until nothing else is under way. */
  runLater = (action: () => Promise<unknown>, wasPost = false) => {
    this.change({ isBusy: true })
    return this.#inTurn(async () => {
      this.change({ isBusy: true, problem: undefined })
      try {
        await action()
      } catch (error) {
        this.tell(error, wasPost)
      }
      this.change({ isBusy: false })
    })
  }

  whenIdle = () => this.#inTurn(async () => {})

  tell = (error: unknown, wasPost = false) => this.change({ problem: { text: readProblem(error), wasPost } })

  forgive = () => this.change({ problem: undefined })
}
