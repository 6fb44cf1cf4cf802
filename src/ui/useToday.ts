import { onPageSeen } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { useStore } from './useStore.ts'

const startOfDay = () => new Date().setHours(0, 0, 0, 0)

const timeZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone

class Today extends Store<{ start: number; zone: string }> {
  protected override whileHeard() {
    const look = () => this.change({ start: startOfDay(), zone: timeZone() })
    look()
    const stops = [systemClock.every(60_000, look), onPageSeen(look)]
    return () => {
      for (const stop of stops) stop()
    }
  }
}

const today = new Today({ start: startOfDay(), zone: timeZone() })

/** When this day began, for times that are told without today's date: an app stays open overnight. */
export const useToday = () => useStore(today, ({ start }) => start)

/** Where the phone is, for times of day that are on a page already: after a flight they are others. */
export const useTimeZone = () => useStore(today, ({ zone }) => zone)
