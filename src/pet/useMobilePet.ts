import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { petStoreFor } from './PetStore.ts'
import { petScopeOf } from './petScope.ts'

/** The pet of whoever is signed in; none before anybody is known. */
export const useMobilePet = (ctl: MultiNodeController) =>
  useController(ctl, (ctl) => {
    const scope = petScopeOf(ctl)
    return scope ? petStoreFor(scope) : undefined
  })
