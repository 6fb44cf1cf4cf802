/*
 * Lets a component follow the organisation store of whoever is signed in at `ctl`.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { oaOrgStoreFor } from './OaOrgStore.ts'

export const useOaOrgs = (ctl: MultiNodeController) => useStore(useController(ctl, oaOrgStoreFor))
