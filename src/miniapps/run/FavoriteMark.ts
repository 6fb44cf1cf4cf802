import { Store } from '#shared/Store.ts'
import type { MiniAppClient } from '../server/MiniAppClient.ts'

interface View {
  isOn: boolean
  isBusy: boolean
  hasFailed: boolean
}

/** Whether the running app stands among the user's own; `signal` ends with the run. */
export class FavoriteMark extends Store<View> {
  constructor(
    private readonly client: Pick<MiniAppClient, 'favorite'>,
    private readonly appId: string,
    private readonly signal: AbortSignal,
    isOn: boolean,
  ) {
    super({ isOn, isBusy: false, hasFailed: false })
  }

  /** Tells whether it was changed. */
  toggle = async () => {
    const { isOn, isBusy } = this.snapshot()
    if (isBusy || this.signal.aborted) return false
    this.change({ isBusy: true, hasFailed: false })
    try {
      await this.client.favorite(this.appId, !isOn, this.signal)
      this.change({ isOn: !isOn, isBusy: false })
      return true
    } catch {
      this.change({ hasFailed: true, isBusy: false })
      return false
    }
  }
}
