import { useEffect, useRef, useState } from 'react'
import { type PetAnimation, petAnimations, petAspect, petAtlasLayout } from '../pets.ts'
import styles from './PetSprite.module.css'

interface Props {
  /** The sheet with all frames. */
  url: string
  width?: number
  animation?: PetAnimation
  active?: boolean
  /** Plays it once and stands idle then. */
  once?: boolean
}

const isStill = () => matchMedia('(prefers-reduced-motion: reduce)').matches

/** Each frame stands still for its time; the browser moves the strip on without the page's help. */
function stepsOf(frames: readonly number[], duration: number): Keyframe[] {
  let begun = 0
  const steps = frames.map((ms, at) => {
    const offset = begun / duration
    begun += ms
    return { offset, transform: placeOf(at), easing: 'step-end' }
  })
  return [...steps, { offset: 1, transform: placeOf(frames.length - 1) }]
}

const placeOf = (frame: number) => `translateX(${(-100 * frame) / petAtlasLayout.columns}%)`

/** A pet that moves. For another animation it is drawn anew, by its `key`. */
export function PetSprite({ url, width = 56, animation = 'idle', active = true, once = false }: Props) {
  const strip = useRef<HTMLDivElement>(null)
  const [playing, setPlaying] = useState(animation)
  const { frames, row } = petAnimations[playing]
  const endsItself = once && playing !== 'idle'
  useEffect(() => {
    if (!active || isStill()) return
    const duration = frames.reduce((sum, ms) => sum + ms, 0)
    const iterations = endsItself ? 1 : Number.POSITIVE_INFINITY
    const play = strip.current!.animate(stepsOf(frames, duration), { duration, iterations })
    play.onfinish = () => setPlaying('idle')
    return () => play.cancel()
  }, [active, endsItself, frames])
  const height = width * petAspect
  const { columns, rows } = petAtlasLayout
  return (
    <div aria-hidden="true" className={styles.window} style={{ width, height }}>
      <div
        ref={strip}
        style={{
          width: columns * width,
          height,
          backgroundImage: `url("${url}")`,
          backgroundSize: `${columns * width}px ${rows * height}px`,
          backgroundPosition: `0 ${-row * height}px`,
        }}
      />
    </div>
  )
}
