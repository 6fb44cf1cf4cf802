import { useEffect, useEffectEvent, useState } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'

type PetImage = { url: string; failed?: undefined } | { failed: true; url?: undefined }

export interface LoadedImage {
  url: string
  /** Gives the address back. */
  free(): void
}

/**
 * A picture, or that it can't be had; nothing while it comes. It is loaded for as long as there is a `key`, and anew
 * for another one. One that failed without the relay is tried again as soon as that is back.
 */
export function usePetImage(
  ctl: MultiNodeController,
  key: string | undefined,
  load: (signal: AbortSignal) => Promise<LoadedImage>,
): PetImage | undefined {
  const [image, setImage] = useState<PetImage>()
  const [returns, setReturns] = useState(0)
  const isReached = useController(ctl, ({ status }) => status === 'online')
  const begin = useEffectEvent(load)
  const isReachedNow = useEffectEvent(() => isReached)

  useEffect(() => {
    if (key === undefined) return
    const wanted = new AbortController()
    const { signal } = wanted
    const beganReached = isReachedNow()
    let free = () => {}
    begin(signal).then(
      (loaded) => {
        if (signal.aborted) return loaded.free()
        free = loaded.free
        setImage({ url: loaded.url })
      },
      () => {
        if (signal.aborted) return
        if (!beganReached && isReachedNow()) setReturns(returns + 1)
        else setImage({ failed: true })
      },
    )
    return () => {
      wanted.abort()
      free()
      setImage(undefined)
    }
  }, [key, returns])

  const tryAgain = useEffectEvent(() => {
    if (image?.failed) setReturns(returns + 1)
  })
  useEffect(() => {
    if (isReached) tryAgain()
  }, [isReached])
  return image
}
