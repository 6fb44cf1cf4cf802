/*
 * Shows a drawing with optional words beside it and lets it play while the user rests. An effect
 * hands the container to `playInRests`, which passes window and document events to a
 * `SceneRhythm`. The rhythm sets the time and calls back to write `data-playing` on the container,
 * without a React render.
 */
import { type ReactNode, useEffect, useRef } from 'react'
import { systemClock } from '#platform/clock.ts'
import { isDisplayed } from '#ui/layers/isDisplayed.ts'
import { prefersReducedMotion, watchReducedMotion } from '#ui/motion.ts'
import styles from './EmptyPaneScene.module.css'
import { type Scene, SceneArt } from './SceneArt.tsx'
import { SceneRhythm } from './sceneRhythm.ts'

/**
 * These stop the drawing and start the full wait again. Pointer moves are left out because they
 * only put off the next play.
 */
const inputEvents = ['pointerdown', 'keydown', 'input', 'wheel'] as const

const mayPlay = (element: HTMLElement) =>
  !prefersReducedMotion() &&
  document.visibilityState === 'visible' &&
  document.hasFocus() &&
  isDisplayed(element)

/** Starts the drawing anew, also when it is playing already. */
function showPlaying(element: HTMLElement, playing: boolean) {
  // Reading the layout between the two writes makes the browser apply 'false' first; otherwise
  // they would merge and a running animation would not start over.
  if (playing) {
    element.dataset.playing = 'false'
    element.getBoundingClientRect()
  }
  element.dataset.playing = String(playing)
}

function playInRests(element: HTMLElement) {
  const rhythm = new SceneRhythm(
    systemClock,
    () => mayPlay(element),
    (playing) => showPlaying(element, playing),
  )
  const ended = new AbortController()
  const { signal } = ended
  const restart = () => rhythm.restart()
  // Capturing on the window hears input even where a handler further down stops it.
  for (const name of inputEvents) {
    window.addEventListener(name, () => rhythm.input(), { capture: true, passive: true, signal })
  }
  window.addEventListener('pointermove', () => rhythm.moved(), { capture: true, passive: true, signal })
  window.addEventListener('focus', restart, { signal })
  window.addEventListener('blur', () => rhythm.stop(), { signal })
  document.addEventListener('visibilitychange', restart, { signal })
  const unwatch = watchReducedMotion(restart)
  rhythm.restart()
  // The listeners go first, so that nothing can start a new wait after `stop` has cancelled the
  // last one.
  return () => {
    ended.abort()
    unwatch()
    rhythm.stop()
  }
}

interface Props {
  scene: Scene
  active?: boolean
  /** The words beside the drawing. */
  children?: ReactNode
}

export function EmptyPaneScene({ scene, active = true, children }: Props) {
  const container = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // A new scene gets a new rhythm, and so plays after the short first delay.
    if (active && container.current) return playInRests(container.current)
  }, [active, scene])

  // React sees the same 'false' on each render and leaves the attribute alone, so the rhythm's
  // value survives.
  return (
    <div ref={container} className={styles.scene} data-playing="false">
      <SceneArt scene={scene} width={180} />
      {children}
    </div>
  )
}
