import { type ComponentType, type ReactNode, useSyncExternalStore } from 'react'
import { onFirstUse } from '#shared/onFirstUse.ts'

/** A component whose code is fetched when it is first drawn; until then `place` stands there. */
export function onDemand<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  place: ReactNode = null,
) {
  const component = onFirstUse(load)
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each component, when its file is read
  return function OnDemand(props: Props) {
    const Component = useSyncExternalStore(component.subscribe, component.snapshot)
    return Component ? <Component {...props} /> : place
  }
}
