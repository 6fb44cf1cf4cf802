/*
 * Shows a live camera stream in a dialog over the whole page and reports one outcome through
 * onDone: a photo, or nothing. Closing the dialog and the end of the video track both count as
 * leaving. The component never stops the stream itself; that falls to whoever handles onDone.
 */
import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useDialog } from '#ui/layers/useDialog.ts'
import bars from '../../viewer/controls/controls.module.css'
import { OverButton } from '../../viewer/controls/OverButton.tsx'
import { drawPicture } from '../drawPicture.ts'
import styles from './Webcam.module.css'

interface Props {
  stream: MediaStream
  /** Of the JPEG, up to 100. */
  quality: number
  /**
   * Called without a photo when the user leaves or the camera ends by itself.
   */
  onDone: (photo?: Blob) => void
}

/** A computer's camera, on the whole page. */
export function Webcam({ stream, quality, onDone }: Props) {
  const tr = useTr()
  const screen = useRef<HTMLDivElement>(null)
  const shutter = useRef<HTMLButtonElement>(null)
  const video = useRef<HTMLVideoElement>(null)
  const leave = () => onDone()
  useDialog(screen, leave, { first: shutter })
  useLayoutEffect(() => {
    // A stream is an object, which no HTML attribute can carry, so it is set on the element.
    video.current!.srcObject = stream
    const [track] = stream.getVideoTracks()
    const ended = new AbortController()
    // Fires when the camera is unplugged or its permission withdrawn, but not when a script calls
    // stop() on the track, so settling doesn't come back here.
    track?.addEventListener('ended', leave, { signal: ended.signal })
    return () => ended.abort()
  }, [stream])

  const take = async () => {
    const { videoWidth: width, videoHeight: height } = video.current!
    // The width is 0 until the first picture data arrive; a click before that is ignored. A
    // quality of 85 is passed on as 0.85.
    if (width) onDone(await drawPicture(video.current!, { width, height }, quality / 100))
  }

  return (
    <div
      ref={screen}
      role="dialog"
      aria-modal="true"
      aria-label={tr('相机')}
      tabIndex={-1}
      className={styles.screen}
    >
      <video ref={video} className={styles.view} autoPlay playsInline muted />
      <div className={`${bars.bar} ${styles.head}`}>
        <OverButton icon="close" label={tr('关闭')} onClick={leave} />
      </div>
      <button
        ref={shutter}
        type="button"
        className={styles.shutter}
        data-once
        aria-label={tr('拍照')}
        title={tr('拍照')}
        onClick={() => void take()}
      >
        <Icon name="camera" size={24} full />
      </button>
    </div>
  )
}
