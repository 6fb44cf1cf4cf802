import { useRef, useSyncExternalStore } from 'react'
import type { Changes } from './changes.ts'

/**
 * What the controller says now, `useController(ctl, (ctl) => ctl.hosts)`; the component is drawn again when that has
 * changed. A plain `ctl.hosts` wouldn't do: the controller stays the same object, so its component stays as it is.
 */
export function useController<Ctl extends { changes: Changes }, Value>(
  ctl: Ctl,
  read: (ctl: Ctl) => Value,
): Value {
  'use no memo'
  const last = useRef<{ ctl: Ctl; read: typeof read; changes: number; value: Value }>(undefined)
  // What is put together anew each time stays the same until the controller changes.
  const snapshot = () => {
    const changes = ctl.changes.snapshot()
    const { current } = last
    if (current?.ctl === ctl && current.read === read && current.changes === changes) return current.value
    const value = read(ctl)
    last.current = { ctl, read, changes, value }
    return value
  }
  useSyncExternalStore(ctl.changes.subscribe, snapshot)
  return read(ctl)
}
