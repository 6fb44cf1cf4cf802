import { useEffect, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { fetchPetAtlas, petAtlasKey } from '../images/atlas.ts'
import { decodePetImage } from '../images/decodePetImage.ts'
import { petImageSize, petRenderWidth, scaledPetImage } from '../images/scaledPetImage.ts'
import type { PetStore } from '../PetStore.ts'
import { builtinPetChoices, builtinPetImages } from '../pets.ts'

type Image = { url: string; failed?: undefined } | { failed: true; url?: undefined }

interface Wanted {
  store: PetStore
  ctl: MultiNodeController
  signal: AbortSignal
}

/** The address of the chosen pet's sheet; `free` gives it back. */
async function loadAtlas({ store, ctl, signal }: Wanted): Promise<{ url: string; free(): void }> {
  const { preferences, resources } = store.snapshot()
  const width = petRenderWidth(window.devicePixelRatio)
  const builtin = builtinPetChoices.find(({ id }) => id === preferences.selectedId)
  const pet = resources.find(({ id }) => id === preferences.selectedId)
  let url: string
  let free = () => {}
  if (builtin) {
    url = builtinPetImages(builtin.key)[width === 168 ? 'large' : 'small']
  } else if (pet) {
    const load = () => fetchPetAtlas(store.scope, pet, ctl.httpAuth(), signal)
    url = URL.createObjectURL(
      await scaledPetImage(petAtlasKey(store.scope, pet), 'atlas', load, signal, width),
    )
    free = () => URL.revokeObjectURL(url)
  } else throw new Error('pet_not_available')
  try {
    await decodePetImage(url, petImageSize('atlas', width), signal)
    return { url, free }
  } catch (error) {
    free()
    throw error
  }
}

/** The sheet of the chosen pet, or that it can't be had; nothing while it comes. */
export function usePetAtlasUrl(
  store: PetStore,
  ctl: MultiNodeController,
  attempt: number,
): Image | undefined {
  const [image, setImage] = useState<Image>()
  const selected = useStore(store, ({ preferences }) => preferences.selectedId)
  const revision = useStore(store, ({ resources }) => resources.find(({ id }) => id === selected)?.revision)
  // Without the relay a pet may be missing; a renewed token changes nothing.
  const relay = useController(ctl, () => ctl.httpAuth()?.base)
  const needsRelay = selected.startsWith('builtin:') ? undefined : relay
  useEffect(() => {
    const wanted = new AbortController()
    const { signal } = wanted
    let free = () => {}
    loadAtlas({ store, ctl, signal }).then(
      (loaded) => {
        if (signal.aborted) return loaded.free()
        free = loaded.free
        setImage({ url: loaded.url })
      },
      () => signal.aborted || setImage({ failed: true }),
    )
    return () => {
      wanted.abort()
      free()
      setImage(undefined)
    }
  }, [store, ctl, selected, revision, needsRelay, attempt])
  return image
}
