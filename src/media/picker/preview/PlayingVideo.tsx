/*
 * Plays one video with the browser's controls and claims the app's shared audio player whenever
 * playback starts. The source is set and removed in the effect rather than in the markup, so each
 * cleanup can release the element completely.
 */
import { useLayoutEffect, useRef } from 'react'
import { claimAudioPlayer, releaseAudioPlayer } from '../../audio/player/currentAudio.ts'
import type { Size } from '../../viewer/gestures/zoom.ts'
import styles from './PreviewVideo.module.css'

interface Props {
  src: string
  poster: string
  size: Size
  onError: () => void
}

/** How high the browser's own controls reach. */
const controlsHeight = 72

export function PlayingVideo({ src, poster, size, onError }: Props) {
  const video = useRef<HTMLVideoElement>(null)
  useLayoutEffect(() => {
    const element = video.current!
    const ended = new AbortController()
    /** A finger on the timeline turns no pages. */
    const keep = (event: TouchEvent | PointerEvent) => {
      const { clientY } = 'touches' in event ? event.touches[0]! : event
      // With the element's bottom at 800, touches below 728 stay with the controls; higher ones
      // still reach the viewer's gestures.
      if (clientY > element.getBoundingClientRect().bottom - controlsHeight) event.stopPropagation()
    }
    element.addEventListener('touchstart', keep, { passive: true, signal: ended.signal })
    element.addEventListener('pointerdown', keep, { signal: ended.signal })
    element.src = src
    return () => {
      // The claim is given up and playback stopped first. Removing `src` isn't enough by itself:
      // `load()` makes the element drop the file.
      ended.abort()
      releaseAudioPlayer(element)
      element.pause()
      element.removeAttribute('src')
      element.load()
    }
  }, [src])
  return (
    <div className={styles.stage}>
      {/* biome-ignore lint/a11y/useMediaCaption: what people film has no captions */}
      <video
        ref={video}
        style={size}
        poster={poster}
        autoPlay
        playsInline
        controls
        onPlay={({ currentTarget }) => claimAudioPlayer(currentTarget)}
        onError={onError}
      />
    </div>
  )
}
