import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { OverPage } from '#ui/layers/OverPage.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useDuoDisplayMode } from '#ui/screen/duoDisplay.ts'
import { useStore } from '#ui/useStore.ts'
import controls from '../controls/controls.module.css'
import { Outcomes } from '../controls/Outcomes.ts'
import { ViewerFrame } from '../frame/ViewerFrame.tsx'
import { saveVideo } from './saveVideo.ts'
import { VideoControls } from './VideoControls.tsx'
import { VideoHead } from './VideoHead.tsx'
import { VideoPlayback } from './VideoPlayback.ts'
import { VideoStage } from './VideoStage.tsx'

export interface VideoViewerProps {
  /** An address that plays. */
  src: string
  /** Finds another address, for one that ends after a while. */
  renew?: () => Promise<string>
  name: string
  onClose: () => void
  /** Starts without sound. */
  muted?: boolean
  /** Saves in place of the viewer. */
  onSave?: () => void
  /** How far that has got; meanwhile nothing more is saved. */
  savePct?: number
  /** Fills both halves of a phone that unfolds. */
  duoImFullscreen?: boolean
}

export function FullscreenVideoViewer(props: VideoViewerProps) {
  const { src, renew, name, onClose, muted = false, onSave, savePct, duoImFullscreen = false } = props
  const tr = useTr()
  const [playback] = useState(() => new VideoPlayback(muted, renew))
  const [outcomes] = useState(() => new Outcomes(systemClock, showToast))
  const { saving, note } = useStore(outcomes)
  const unfolded = useDuoDisplayMode() !== undefined && duoImFullscreen
  useEffect(() => outcomes.close, [outcomes])

  const save = () => {
    if (onSave) onSave()
    else void outcomes.run('saving', () => saveVideo(src, name), `${tr('保存失败:')} `)
  }

  return (
    <ViewerFrame
      label={name}
      onClose={onClose}
      page={{ key: src, index: 0 }}
      pane={() => <VideoStage src={src} playback={playback} />}
      presses={{ tap: playback.toggle }}
      wide={unfolded}
    >
      <VideoHead {...{ name, playback, saving, savePct, onClose }} onSave={save} />
      <VideoControls playback={playback} />
      <p role="status" className={controls.note}>
        {note}
      </p>
    </ViewerFrame>
  )
}

/** A video on the whole screen, over everything, while the pane around the caller is the one shown. */
export const VideoViewerPortal = (props: VideoViewerProps) => (
  <OverPage>
    <FullscreenVideoViewer {...props} />
  </OverPage>
)
