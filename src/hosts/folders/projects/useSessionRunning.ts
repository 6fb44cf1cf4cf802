import { useEffect, useState } from 'react'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'

/** Whether a coding session works just now; asked anew whenever a run on its computer may have begun or ended. */
export function useSessionRunning(ctl: MultiNodeController, host: string, sessionId: string) {
  const [isRunning, setRunning] = useState(false)
  useEffect(() => {
    let newest = 0
    const computer = computerOf(ctl, host, 'code')
    const ask = async () => {
      const request = ++newest
      try {
        const status = await computer.command('agent.status', { sessionId, world: 'code' })
        if (request === newest) setRunning(isRecord(status) && status.inProgress === true)
      } catch {
        // The next notice asks again.
      }
    }
    const stops = [watchRuns(ctl, host, () => void ask()), ctl.onLinkRestored(() => void ask())]
    void ask()
    return () => {
      newest = Number.NaN
      for (const stop of stops) stop()
    }
  }, [ctl, host, sessionId])
  return isRunning
}

function watchRuns(ctl: MultiNodeController, host: string, run: () => void) {
  try {
    return ctl.watchHost(host, { run })
  } catch {
    // An assistant in the cloud that has gone.
    return () => {}
  }
}
