import { type MouseEvent, type PointerEvent, useState } from 'react'
import { type ScrubPoint, WaveScrub } from './WaveScrub.ts'

const pointOf = ({ pointerId, clientX, clientY, timeStamp }: PointerEvent): ScrubPoint => ({
  id: pointerId,
  x: clientX,
  y: clientY,
  at: timeStamp,
})

/** Handlers for the whole row of a voice message; its wave is the element inside that carries `data-voice-wave`. */
export function useVoiceWaveScrub(disabled: boolean, onTap: () => void, onSeek: (fraction: number) => void) {
  const [scrub] = useState(() => new WaveScrub())
  const seek = (fraction: number | undefined) => {
    if (!disabled && fraction !== undefined) onSeek(fraction)
  }
  return {
    onPointerDown(event: PointerEvent) {
      if (disabled || event.button !== 0 || !event.isPrimary) return
      const wave = (event.target as Element).closest('[data-voice-wave]')
      wave?.setPointerCapture(event.pointerId)
      scrub.press(pointOf(event), wave)
    },
    onPointerMove: (event: PointerEvent) => seek(scrub.move(pointOf(event))),
    onPointerUp: (event: PointerEvent) => seek(scrub.release(pointOf(event))),
    onPointerCancel: () => scrub.cancel(),
    onContextMenu: () => scrub.cancel(),
    onKeyDown: () => scrub.key(),
    onClick(event: MouseEvent) {
      if (scrub.click() && !disabled && event.button === 0) onTap()
    },
  }
}
