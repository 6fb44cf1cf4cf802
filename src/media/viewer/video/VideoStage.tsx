/*
 * Shows one video on a zoomable stage, and over it either an alert or a spinner. The playback
 * object drives the element: it is attached to it together with the address, and the readiness and
 * failure it reports decide what is drawn. The video stays mounted in all these states, so it can
 * recover from a failure without a new element.
 */
import { useContext, useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import { StageContext } from '../frame/StageContext.ts'
import type { Size } from '../gestures/zoom.ts'
import { fittedSize } from '../longImages/longImages.ts'
import picture from '../picture/Picture.module.css'
import { Zoomable } from '../picture/Zoomable.tsx'
import type { VideoPlayback } from './VideoPlayback.ts'
import styles from './video.module.css'

const limits = { most: 5, floor: 1, doubleTap: 1 }

export function VideoStage({ src, playback }: { src: string; playback: VideoPlayback }) {
  const tr = useTr()
  const { size: stage } = useContext(StageContext)!
  const video = useRef<HTMLVideoElement>(null)
  // Unset until the video reports a width and height above 0; a later report of 0 leaves the last
  // size standing.
  const [natural, setNatural] = useState<Size>()
  const { ready, failure } = useStore(playback)
  // Runs once the ref is filled. What attach returns goes to React as the cleanup, for a new
  // playback or address and for unmounting.
  useLayoutEffect(() => playback.attach(video.current!, src), [playback, src])

  return (
    <>
      <Zoomable size={natural && fittedSize(natural, stage)} current limits={limits}>
        {/* biome-ignore lint/a11y/useMediaCaption: what people film has no captions */}
        <video
          ref={video}
          className={styles.video}
          data-ready={ready || undefined}
          playsInline
          preload="auto"
          onResize={({ currentTarget: { videoWidth: width, videoHeight: height } }) =>
            width > 0 && height > 0 && setNatural({ width, height })
          }
        />
      </Zoomable>
      {failure ? (
        <p className={styles.failed} role="alert">
          {tr(
            failure === 'missing'
              ? '视频加载失败'
              : '这个视频格式播放不了 —— 可以长按消息选下载,用系统播放器打开',
          )}
        </p>
      ) : (
        !ready && (
          <div className={picture.waiting}>
            <Spinner size={28} />
          </div>
        )
      )}
    </>
  )
}
