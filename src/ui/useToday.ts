import { onPageSeen } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { Store } from '#shared/Store.ts'
import { useStore } from './useStore.ts'

const startOfDay = () => new Date().setHours(0, 0, 0, 0)

class Today extends Store<{ start: number }> {
  protected override whileHeard() {
    const look = () => this.change({ start: startOfDay() })
    look()
    const stops = [systemClock.every(60_000, look), onPageSeen(look)]
    return () => {
      for (const stop of stops) stop()
    }
  }
}

const today = new Today({ start: startOfDay() })

/** When this day began, for times that are told without today's date: an app stays open overnight. */
export const useToday = () => useStore(today, ({ start }) => start)
