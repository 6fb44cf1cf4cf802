/*
 * Plays a translation from an object URL, made when the player first asks for it and revoked on
 * unmount.
 */
import { useEffect, useRef } from 'react'
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'

/** Plays a translation once more. */
export function TranslationReplay({ audio, done }: { audio: Blob; done: () => void }) {
  const address = useRef<string>(undefined)
  useEffect(
    () => () => {
      if (address.current) URL.revokeObjectURL(address.current)
      address.current = undefined
    },
    [],
  )
  const resolve = async () => {
    // Asked again, it gives the same address; a second one would leave the first unrevoked.
    address.current ??= URL.createObjectURL(audio)
    return address.current
  }
  return <AudioPlayer startsAtOnce resolve={resolve} onEnd={done} />
}
