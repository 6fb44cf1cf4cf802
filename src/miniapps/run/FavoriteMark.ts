import { Store } from '#shared/Store.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'

interface View {
  /** As the user has left it during this run; until then the relay's word holds. */
  isOn: boolean | undefined
  isBusy: boolean
  hasFailed: boolean
}

/** Whether the running app stands among the user's own; `signal` ends with the run. */
export class FavoriteMark extends Store<View> {
  constructor(
    private readonly client: Pick<MiniAppClient, 'favorite'>,
    private readonly appId: string,
    private readonly signal: AbortSignal,
  ) {
    super({ isOn: undefined, isBusy: false, hasFailed: false })
  }

  /** Tells whether it was changed. */
  set = async (isOn: boolean) => {
    if (this.snapshot().isBusy || this.signal.aborted) return false
    this.change({ isBusy: true, hasFailed: false })
    try {
      // Whoever closes the app at once has wished for it all the same.
      await this.client.favorite(this.appId, isOn)
      this.change({ isOn, isBusy: false })
      return true
    } catch {
      this.change({ hasFailed: !this.signal.aborted, isBusy: false })
      return false
    }
  }
}
