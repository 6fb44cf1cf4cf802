import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Store } from '#shared/Store.ts'
import { type PetStore, petStoreFor } from './PetStore.ts'
import { petScopeOf } from './petScope.ts'

interface View {
  /** What is at work and unread. */
  panel: boolean
  /** The settings lie over the whole app. */
  settings: boolean
}

/** The pet of one account, and what of it is open. */
export class MobilePet extends Store<View> {
  constructor(readonly store: PetStore) {
    super({ panel: false, settings: false })
  }

  openPanel = () => this.change({ panel: true, settings: false })
  openSettings = () => this.change({ panel: false, settings: true })
  closePanel = () => this.change({ panel: false })
  closeSettings = () => this.change({ panel: false, settings: false })
}

const pets = new Map<string, MobilePet>()

/** The pet of whoever is signed in; none before anybody is known. */
function mobilePetFor(ctl: MultiNodeController): MobilePet | undefined {
  const scope = petScopeOf(ctl)
  if (!scope) return undefined
  const known = pets.get(scope)
  if (known) return known
  const pet = new MobilePet(petStoreFor(scope))
  pets.set(scope, pet)
  return pet
}

export const useMobilePet = (ctl: MultiNodeController) => useController(ctl, mobilePetFor)
