import { type CSSProperties, type SyntheticEvent, useEffect, useRef } from 'react'
import { useStore } from '#ui/useStore.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { Point, Size } from '../layout/scene.ts'
import styles from './DesktopStage.module.css'
import { canInput, type OpenDesktop } from './OpenDesktop.ts'

interface Props {
  desktop: OpenDesktop
  /** Measures the stage. */
  measure: (element: HTMLElement) => () => void
  /** The picture before any zoom. */
  size: Size
  /** How far it is moved so that what is typed stays in sight. */
  follow: Point
}

/** The computer's screen with its pointer, and the room around it in which hands work on it. */
export function DesktopStage({ desktop, measure, size, follow }: Props) {
  const tr = useRemoteTr()
  const { snapshot, stream, transform, mode } = useStore(desktop)
  const video = useRef<HTMLVideoElement>(null)

  useEffect(() => {
    const element = video.current!
    element.srcObject = stream ?? null
    if (stream) element.play().catch(() => {})
  }, [stream])
  useEffect(() => desktop.stage.element?.focus({ preventScroll: true }), [desktop])

  const hold = (element: HTMLElement | null) => {
    if (!element) return
    desktop.stage.ref(element)
    const detach = desktop.hands.attach(element)
    const stopMeasuring = measure(element)
    return () => {
      desktop.stage.ref(null)
      detach()
      stopMeasuring()
    }
  }
  const learnSize = ({ currentTarget }: SyntheticEvent<HTMLVideoElement>) =>
    desktop.showVideoSize({ width: currentTarget.videoWidth, height: currentTarget.videoHeight })
  const x = transform.x + follow.x
  const y = transform.y + follow.y
  return (
    <div
      ref={hold}
      role="application"
      aria-label={tr('远程电脑屏幕')}
      aria-description={tr('按键都发给电脑。按 Ctrl + Alt + Home 回到“关闭远程桌面”。')}
      aria-disabled={!canInput(snapshot)}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the computer hears the keys that are pressed here
      tabIndex={0}
      className={styles.stage}
    >
      <div
        ref={desktop.picture.ref}
        className={styles.picture}
        style={
          {
            width: size.width,
            height: size.height,
            transform: `translate(${x}px, ${y}px) scale(${transform.scale})`,
            '--zoom': transform.scale,
          } as CSSProperties
        }
      >
        {/* Its sound plays apart from it. */}
        <video
          ref={video}
          className={styles.video}
          autoPlay
          playsInline
          muted
          onLoadedMetadata={learnSize}
          onResize={learnSize}
        />
        {mode === 'mouse' && snapshot.phase === 'connected' && (
          <div ref={desktop.pointer.ref} className={styles.pointer}>
            <svg viewBox="0 0 22 22" width={22} height={22} aria-hidden="true">
              <path d="M5 3v14l3.6-3.3 2.3 5.1 2.7-1.2-2.3-5 4.9-.5Z" />
            </svg>
          </div>
        )}
      </div>
    </div>
  )
}
