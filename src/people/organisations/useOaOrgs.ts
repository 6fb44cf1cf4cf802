import { useEffect, useEffectEvent } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { oaOrgStoreFor } from './OaOrgStore.ts'

export const useOaOrgs = (ctl: MultiNodeController) => useStore(useController(ctl, oaOrgStoreFor))

/** Calls back when something changed in an organisation, or perhaps in all. */
export function useOaOrgChanged(ctl: MultiNodeController, org: string, onChanged: () => void) {
  const store = useController(ctl, oaOrgStoreFor)
  const changed = useEffectEvent(onChanged)
  useEffect(
    () => store.onChanged((named) => void ((named === undefined || named === org) && changed())),
    [store, org],
  )
}
