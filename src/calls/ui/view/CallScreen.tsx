import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import styles from './CallScreen.module.css'
import { isCallOver, type VoiceCallViewProps } from './callView.ts'
import { VideoStage } from './VideoStage.tsx'
import { VoiceStage } from './VoiceStage.tsx'

/** The call on the whole page. Back minimises it, or closes what is over. */
export function CallScreen(props: VoiceCallViewProps) {
  const { camera, name, onHangUp, onMinimize } = props
  const tr = useTr()
  const screen = useRef<HTMLDivElement>(null)
  const primary = useRef<HTMLButtonElement>(null)
  const isOver = isCallOver(props)
  // A minimised call that fails is in full over whatever somebody is tapping.
  const [isUnasked] = useState(isOver)
  useLayoutEffect(() => (isUnasked ? ignoreEarlyTaps(screen.current) : undefined), [isUnasked])
  useDialog(screen, isOver ? onHangUp : onMinimize, { first: primary })
  const isVideo = camera !== undefined
  // The button that had the keyboard may have gone with the form that it belonged to.
  useEffect(() => primary.current?.focus({ preventScroll: true }), [isOver, isVideo])
  return (
    <div
      ref={screen}
      role="dialog"
      aria-modal="true"
      aria-label={`${tr(isVideo ? '视频通话' : '语音通话')} · ${name}`}
      tabIndex={-1}
      className={styles.screen}
      data-video={isVideo || undefined}
    >
      {camera ? (
        <VideoStage {...props} camera={camera} primary={primary} />
      ) : (
        <VoiceStage {...props} primary={primary} />
      )}
    </div>
  )
}
