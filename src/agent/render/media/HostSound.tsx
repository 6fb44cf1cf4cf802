/*
 * Feeds the audio player with a sound that is fetched when the player asks for it. The fetched
 * copy is held in state so that it can be released, and its address is the answer to the player.
 */
import { useContext, useEffect, useRef, useState } from 'react'
import type { CachedHostFile } from '#files/computer/readHostFileToCache.ts'
import { useTr } from '#i18n/locale.ts'
import { AudioPlayer } from '#media/audio/player/AudioPlayer.tsx'
import { errorMessage } from '#relay/errors.ts'
import { HostAudioSourceContext } from '../contexts.ts'
import styles from './mediaCards.module.css'

/** Plays a sound of the computer, which is fetched at the first tap. */
export function HostSound({ path, onUnplayable }: { path: string; onUnplayable: () => void }) {
  const tr = useTr()
  const bring = useContext(HostAudioSourceContext)
  const [sound, setSound] = useState<CachedHostFile>()
  const [problem, setProblem] = useState<string>()
  const leaving = useRef<AbortController>(undefined)
  useEffect(() => {
    const left = new AbortController()
    leaving.current = left
    return () => left.abort()
  }, [])
  // Releases the copy when another takes its place and when the component goes, not earlier, since
  // the player uses its address.
  useEffect(() => () => sound?.release(), [sound])
  const resolve = async () => {
    setProblem(undefined)
    try {
      const found = await bring?.(path, undefined, leaving.current!.signal)
      setSound(found)
      return found?.url
    } catch (failure) {
      setProblem(errorMessage(failure))
      // Shown below and thrown on, so that the player doesn't take the failure for a sound without
      // an address.
      throw failure
    }
  }
  return (
    <>
      <AudioPlayer resolve={resolve} onUnplayable={(why) => why === 'broken' && onUnplayable()} />
      {problem && (
        <p role="alert" className={styles.problem}>
          {tr(problem)}
        </p>
      )}
    </>
  )
}
