import { signingOut } from '#relay/http/signIn.ts'
import { Store } from '#shared/Store.ts'

interface Download {
  key: string
  name: string
  /** How much of it has come. */
  percent: number
  end: () => void
}

/** Files that the user wants on this phone: each comes once, whether its page is left or not, and ends with the sign-in. */
export class Downloads extends Store<{ running: readonly Download[] }> {
  constructor() {
    super({ running: [] })
  }

  find = (key: string) => this.snapshot().running.find((download) => download.key === key)

  /** Nothing comes back for a file that is on its way already, or that isn't wanted any more. */
  async bring<Result>(
    { key, name }: { key: string; name: string },
    work: (progress: (percent: number) => void, signal: AbortSignal) => Promise<Result>,
  ): Promise<Result | undefined> {
    if (this.find(key)) return undefined
    const ending = new AbortController()
    const { signal } = ending
    const end = () => {
      if (signal.aborted) return
      ending.abort()
      stop()
      this.change({ running: this.snapshot().running.filter((download) => download.key !== key) })
    }
    const stop = signingOut.add(end)
    this.change({ running: [...this.snapshot().running, { key, name, percent: 0, end }] })
    const progress = (percent: number) => {
      const { running } = this.snapshot()
      if (signal.aborted || this.find(key)?.percent === percent) return
      this.change({
        running: running.map((download) => (download.key === key ? { ...download, percent } : download)),
      })
    }
    try {
      const result = await work(progress, signal)
      return signal.aborted ? undefined : result
    } catch (error) {
      if (signal.aborted) return undefined
      throw error
    } finally {
      end()
    }
  }
}

/** Those that messages and approvals bring. */
export const downloads = new Downloads()
