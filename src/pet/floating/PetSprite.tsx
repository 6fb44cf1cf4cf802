import { useEffect, useState } from 'react'
import { type PetAnimation, petAnimations, petAspect, petAtlasLayout } from '../pets.ts'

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

/** A pet that moves. For another animation it is drawn anew, by its `key`. */
export function PetSprite({ url, width = 56, animation = 'idle', active = true, once = false }: Props) {
  const [{ playing, frame }, setFrame] = useState({ playing: animation, frame: 0 })
  const { frames, row } = petAnimations[playing]
  useEffect(() => {
    if (!active || isStill()) return
    const timer = setTimeout(() => {
      const next = (frame + 1) % frames.length
      setFrame({ playing: once && next === 0 ? 'idle' : playing, frame: next })
    }, frames[frame])
    return () => clearTimeout(timer)
  }, [active, once, playing, frame, frames])
  const height = width * petAspect
  const { columns, rows } = petAtlasLayout
  return (
    <div
      aria-hidden="true"
      style={{
        width,
        height,
        backgroundImage: `url("${url}")`,
        backgroundSize: `${columns * width}px ${rows * height}px`,
        backgroundPosition: `${-frame * width}px ${-row * height}px`,
      }}
    />
  )
}
