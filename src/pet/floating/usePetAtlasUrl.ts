/*
 * Gets an address for the sheet of the selected pet, at the cell width that suits the screen.
 * Built-in sheets have an address already; others are fetched, scaled and given an object URL,
 * which must be freed. Either kind is decoded before it is handed over.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useStore } from '#ui/useStore.ts'
import { fetchPetAtlas, petAtlasKey } from '../images/atlas.ts'
import { decodePetImage } from '../images/decodePetImage.ts'
import { petImageSize, petRenderWidth, scaledPetImage } from '../images/scaledPetImage.ts'
import { type LoadedImage, usePetImage } from '../images/usePetImage.ts'
import type { PetStore } from '../PetStore.ts'
import { builtinPetChoices, builtinPetImages } from '../pets.ts'

interface Wanted {
  store: PetStore
  ctl: MultiNodeController
  signal: AbortSignal
}

async function loadAtlas({ store, ctl, signal }: Wanted): Promise<LoadedImage> {
  const { preferences, resources } = store.snapshot()
  const width = petRenderWidth(window.devicePixelRatio)
  const builtin = builtinPetChoices.find(({ id }) => id === preferences.selectedId)
  const pet = resources.find(({ id }) => id === preferences.selectedId)
  let url: string
  let free = () => {}
  if (builtin) {
    url = builtinPetImages(builtin.key)[width === 168 ? 'large' : 'small']
  } else if (pet) {
    // Runs when no usable scaled sheet is kept, so the login is asked for at that moment and may
    // be missing as long as a kept one serves.
    const load = () => fetchPetAtlas(store.scope, pet, ctl.httpAuth(), signal)
    url = URL.createObjectURL(
      await scaledPetImage(petAtlasKey(store.scope, pet), 'atlas', load, signal, width),
    )
    free = () => URL.revokeObjectURL(url)
  } else throw new Error('pet_not_available')
  try {
    // Rejects a sheet of the wrong size: cells 120 wide make 960 × 1430, cells 168 wide 1344 ×
    // 2002.
    await decodePetImage(url, petImageSize('atlas', width), signal)
    return { url, free }
  } catch (error) {
    // Nobody has received `free` yet, so the object URL would otherwise stay.
    free()
    throw error
  }
}

/** The sheet of the chosen pet. */
export function usePetAtlasUrl(store: PetStore, ctl: MultiNodeController, attempt: number) {
  const selected = useStore(store, ({ preferences }) => preferences.selectedId)
  const revision = useStore(store, ({ resources }) => resources.find(({ id }) => id === selected)?.revision)
  // A new revision or a raised attempt changes the key even though the same pet stays selected.
  const key = `${store.scope} ${selected} ${revision} ${attempt}`
  return usePetImage(ctl, key, (signal) => loadAtlas({ store, ctl, signal }))
}
