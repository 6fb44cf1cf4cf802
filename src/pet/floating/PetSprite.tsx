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

const placeOf = (frame: number) => `translateX(${(-100 * frame) / petAtlasLayout.columns}%)`

/** A pet that moves. For another animation it is drawn anew, by its `key`. */
export function PetSprite({ url, width = 56, animation = 'idle', active = true, once = false }: Props) {
  const strip = useRef<HTMLDivElement>(null)
  const [playing, setPlaying] = useState(animation)
  const { frames, row } = petAnimations[playing]
  const endsItself = once && playing !== 'idle'
  useEffect(() => {
    if (!active || isStill()) return
    let frame = 0
    let timer: ReturnType<typeof setTimeout> | undefined
    // Between two poses nothing moves: an endless animation would make the browser draw the whole app all the time.
    const pose = () => {
      strip.current!.style.transform = placeOf(frame)
      timer = setTimeout(next, frames[frame])
    }
    const next = () => {
      frame = (frame + 1) % frames.length
      if (frame === 0 && endsItself) setPlaying('idle')
      else pose()
    }
    pose()
    return () => clearTimeout(timer)
  }, [active, endsItself, frames])
  const height = width * petAspect
  const { columns, rows } = petAtlasLayout
  return (
    <div aria-hidden="true" className={styles.window} style={{ width, height }}>
      <div
        ref={strip}
        className={styles.strip}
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
