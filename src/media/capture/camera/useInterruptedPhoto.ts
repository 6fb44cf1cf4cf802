import { useEffect, useEffectEvent } from 'react'
import { type ComposerPlace, interruptedPhotos } from './InterruptedPhotos.ts'

/** Brings a composer the photo during which the phone had ended the app. */
export function useInterruptedPhoto(composer: ComposerPlace, take: (photo: File) => void) {
  const place = composer.join('|')
  const hand = useEffectEvent(() => interruptedPhotos.handTo(composer, take))
  useEffect(() => hand(), [place])
}
