import { useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { ElementSize } from './ElementSize.ts'
import { glide } from './glide.ts'
import type { Size } from './scene.ts'
import { arrangeView, type KeyboardSnapshot, type ScreenFacts, takeSnapshot } from './viewLayout.ts'
import { WindowWatch } from './WindowWatch.ts'

interface Facts {
  screen: ScreenFacts
  /** The view's own keyboard panel, not the phone's keyboard. */
  keyboardOpen: boolean
  /** The picture's width by its height. */
  aspect: number
}

/** Where everything in the view stands, at every moment. The stage and the header are measured through their refs. */
export function useViewLayout({ screen, keyboardOpen, aspect }: Facts) {
  const [watch] = useState(() => new WindowWatch())
  const window = useSyncExternalStore(watch.subscribe, watch.snapshot)
  const [stageSize] = useState(() => new ElementSize())
  const stage = useSyncExternalStore(stageSize.subscribe, stageSize.snapshot)
  const [headerSize] = useState(() => new ElementSize())
  const { height: headerHeight } = useSyncExternalStore(headerSize.subscribe, headerSize.snapshot)
  const [full, setFull] = useState<Size>(window)
  const [snapshot, setSnapshot] = useState<KeyboardSnapshot>()

  const isWhole = !keyboardOpen && !screen.nativeKeyboardOverlap
  if (isWhole && (full.width !== window.width || full.height !== window.height)) {
    setFull({ width: window.width, height: window.height })
  }
  const measures = { screen, window, full, stage, headerHeight, keyboardOpen, snapshot, aspect }
  const layout = arrangeView(measures)
  if (keyboardOpen && !snapshot) setSnapshot(takeSnapshot(measures))
  if (!keyboardOpen && snapshot && !layout.closing) setSnapshot(undefined)

  return {
    layout,
    stage,
    stageRef: stageSize.follow,
    headerRef: headerSize.follow,
    /** Opens or closes the keyboard; all of it is drawn on return, and the picture glides to its new place. */
    changeRoom(picture: HTMLElement, change: () => void) {
      glide(picture, layout.rotation, () => {
        flushSync(change)
        flushSync(() => stageSize.look())
      })
    },
  }
}
