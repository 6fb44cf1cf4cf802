import { useSyncExternalStore } from 'react'
import type { Changes } from './changes.ts'

/**
 * What the controller says now, `useController(ctl, (ctl) => ctl.hosts)`; every change of it draws the component
 * again. A plain `ctl.hosts` wouldn't do: the controller stays the same object, so its component stays as it is.
 */
export function useController<Ctl extends { changes: Changes }, Value>(
  ctl: Ctl,
  read: (ctl: Ctl) => Value,
): Value {
  'use no memo'
  useSyncExternalStore(ctl.changes.subscribe, ctl.changes.snapshot)
  return read(ctl)
}
