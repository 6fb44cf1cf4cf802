import type { Somebody } from './testLine.ts'
import type { Sight } from './testSights.ts'

/** What is looked at one after the other about one's own account and computers. */
export const accountSights: Record<string, (who: Somebody) => Promise<Sight> | Sight> = {
  'the models of a computer'({ ctl }) {
    const [one] = ctl.hosts
    return {
      first: () => ctl.selectHost(one!.device),
      second() {
        ctl.host = undefined
      },
      seen: () => [ctl.localModels, ctl.pick],
    }
  },
}
