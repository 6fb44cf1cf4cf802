import { type PointerEvent, useEffect, useRef } from 'react'
import { clamp } from '#shared/clamp.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { bottomBar } from '#ui/KnownElements.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { RemoteInput } from '../protocol/remoteInput.ts'
import styles from './MouseControls.module.css'
import { tapKey } from './tapKey.ts'

const stepPx = 160
const dragFactor = 3
const farthestDrag = 1000

interface Props {
  disabled: boolean
  send: (input: RemoteInput) => void
  /** How far down the scene a place of the window lies. */
  sceneY: (event: PointerEvent) => number
  /** Another number whenever the computer was told to let go of everything. */
  releaseVersion: number
}

/** Turns the wheel of the computer's mouse, in steps or by dragging between its two ends. */
export function ScrollRocker({ disabled, send, sceneY, releaseVersion }: Props) {
  const tr = useRemoteTr()
  const drag = useRef<{ pointer: number; y: number }>(undefined)
  const scroll = (dy: number) => send({ type: 'wheel', dx: 0, dy })
  const end = () => {
    drag.current = undefined
  }
  useEffect(() => end, [disabled, releaseVersion])

  const follow = (event: PointerEvent) => {
    if (drag.current?.pointer !== event.pointerId) return
    const y = sceneY(event)
    const dy = clamp((drag.current.y - y) * dragFactor, -farthestDrag, farthestDrag)
    drag.current.y = y
    if (dy) scroll(dy)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form field stands in it
    <div ref={bottomBar} role="group" aria-label={tr('滚动')} className={styles.rocker}>
      <button
        type="button"
        aria-label={tr('向上滚动')}
        disabled={disabled}
        {...tapKey(() => scroll(-stepPx))}
      >
        <Icon name="chevronUp" size={18} />
      </button>
      <button
        type="button"
        aria-label={tr('拖动滚动')}
        disabled={disabled}
        onPointerDown={(event) => {
          event.preventDefault()
          event.currentTarget.setPointerCapture(event.pointerId)
          drag.current = { pointer: event.pointerId, y: sceneY(event) }
        }}
        onPointerMove={follow}
        onPointerUp={end}
        onPointerCancel={end}
        onLostPointerCapture={end}
      >
        <Icon name="menu" size={18} />
      </button>
      <button type="button" aria-label={tr('向下滚动')} disabled={disabled} {...tapKey(() => scroll(stepPx))}>
        <Icon name="chevronDown" size={18} />
      </button>
    </div>
  )
}
