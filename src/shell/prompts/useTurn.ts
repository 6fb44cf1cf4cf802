import { useEffect, useId, useSyncExternalStore } from 'react'
import { Store } from '#shared/Store.ts'

class Turns extends Store<{ waiting: readonly string[] }> {
  join(id: string) {
    this.change({ waiting: [...this.snapshot().waiting, id] })
    return () => this.change({ waiting: this.snapshot().waiting.filter((other) => other !== id) })
  }
}

const turns = new Turns({ waiting: [] })

/** True for one caller at a time, in the order of their coming, until it goes. */
export function useTurn() {
  const id = useId()
  useEffect(() => turns.join(id), [id])
  return useSyncExternalStore(turns.subscribe, turns.snapshot).waiting[0] === id
}
