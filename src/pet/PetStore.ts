/*
 * Holds the pet choices of one account and the list of its own pets, both read from device storage
 * at the start. configure writes choices through to storage, and refresh replaces the list with
 * the relay's answer and stores it for the next start. petStoreFor hands out one store per scope,
 * so whoever uses the same scope shares its state.
 */
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { accountRequest } from '#relay/http/requests.ts'
import type { HttpAuth } from '#relay/link.ts'
import { parseJson } from '#shared/json.ts'
import { Store } from '#shared/Store.ts'
import { currentPetId } from './pets.ts'
import {
  type PetPreferences,
  type PetResource,
  petResourcesKey,
  readPetPreferences,
  validPetResources,
  writePetPreferences,
} from './preferences.ts'

interface PetStoreState {
  preferences: PetPreferences
  /** The pets that the user made. */
  resources: readonly PetResource[]
  refreshing: boolean
  refreshFailed: boolean
}

/** What one account has chosen, and the pets that it can choose from. */
export class PetStore extends Store<PetStoreState> {
  #refresh: Promise<void> | undefined

  constructor(
    readonly scope: string,
    private readonly store: KeyValueStore = keyValue,
  ) {
    super({
      preferences: readPetPreferences(store, scope),
      resources: validPetResources(parseJson(store.get(petResourcesKey(scope)) ?? '')),
      refreshing: false,
      refreshFailed: false,
    })
  }

  configure = (patch: Partial<PetPreferences>) => {
    // Another window of the app may have changed the rest.
    const preferences = { ...readPetPreferences(this.store, this.scope), ...patch }
    // The id goes through currentPetId before it is stored, so storage and state hold the same
    // result.
    preferences.selectedId = currentPetId(preferences.selectedId)
    writePetPreferences(this.store, this.scope, preferences)
    this.change({ preferences })
  }

  /** Asks the relay for the user's own pets; what is known stays when that fails. */
  refresh = (auth: HttpAuth | null): Promise<void> => {
    // Calls during a request share its promise. finally runs later even when #ask returns at once,
    // so the field is set before it is cleared.
    this.#refresh ??= this.#ask(auth).finally(() => {
      this.#refresh = undefined
    })
    return this.#refresh
  }

  async #ask(auth: HttpAuth | null) {
    // Without credentials nothing is sent, and refreshing stays as it was.
    if (!auth) return this.change({ refreshFailed: true })
    this.change({ refreshing: true, refreshFailed: false })
    const reply = await accountRequest({ httpAuth: () => auth }, 'GET', '/app/pets')
    const pets = reply.ok ? reply.body.pets : undefined
    // A failed request and a reply without a list end alike: neither state nor storage loses the
    // known pets.
    if (!Array.isArray(pets)) return this.change({ refreshing: false, refreshFailed: true })
    const resources = validPetResources(pets)
    this.store.set(petResourcesKey(this.scope), JSON.stringify(resources))
    this.change({ resources, refreshing: false })
  }
}

const petStores = new Map<string, PetStore>()

export function petStoreFor(scope: string): PetStore {
  const known = petStores.get(scope)
  if (known) return known
  const store = new PetStore(scope)
  petStores.set(scope, store)
  return store
}
