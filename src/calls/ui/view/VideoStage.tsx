/*
 * Fills the page with the camera's picture, or with an icon and a text while there is no stream,
 * and lays the name, clock, status, updates and buttons over it. The stream alone decides between
 * picture and text; the camera's phase decides what the camera buttons say and whether they can be
 * pressed. Presses leave through the callbacks in the props, and the new state comes back the same
 * way. Just the unfolding of the transcript is kept here.
 */
import { type Ref, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { tellNews } from '#ui/tellNews.ts'
import type { CallCameraState } from '../camera/callCamera.ts'
import { CallButton } from './CallButton.tsx'
import { CallCaptions } from './CallCaptions.tsx'
import { CallUpdates } from './CallUpdates.tsx'
import {
  callStatus,
  callStatusLive,
  formatCallClock,
  isCallOver,
  type VoiceCallViewProps,
} from './callView.ts'
import styles from './VideoStage.module.css'

/**
 * `camera` is optional in the view's props but required here, so the caller has to check for it
 * first, as `CallScreen` does. `primary` is handed to one button at a time: the one that minimises
 * while the call runs, the one that hangs up once it is over.
 */
interface Props extends VoiceCallViewProps {
  camera: CallCameraState
  primary: Ref<HTMLButtonElement>
}

/** A call in which the assistant sees what the camera sees. */
export function VideoStage(props: Props) {
  const { camera, name, title, captions, primary } = props
  const tr = useTr()
  // Minimising unmounts the stage, so the transcript is folded again when the call comes back in
  // full.
  const [showsTranscript, setShowsTranscript] = useState(false)
  const isOver = isCallOver(props)
  const { phase, stream } = camera
  // While the camera is `opening` its button can still be pressed, and reads as turning it off;
  // `waiting` and `unavailable` block it. Flipping needs a settled `on` or `off`.
  return (
    <div className={styles.stage}>
      {stream ? <Picture stream={stream} facing={camera.facing} /> : <NoPicture camera={camera} />}
      <header className={styles.head}>
        <div className={styles.names}>
          <h2 className={styles.name} title={title}>
            {name}
          </h2>
          <p className={styles.line}>
            <span className={styles.clock}>{formatCallClock(props.seconds)}</span>
            {' · '}
            <span role="status" aria-live={callStatusLive(props)}>
              {callStatus(props, tr)}
            </span>
          </p>
          <p className={styles.line}>{tr('AI 通话 · 声音由 AI 合成')}</p>
        </div>
        {!isOver && (
          <IconButton
            ref={primary}
            icon="chevronDown"
            label={tr('最小化')}
            size={26}
            onClick={props.onMinimize}
          />
        )}
      </header>
      <div className={styles.foot}>
        <div className={styles.updates}>
          <CallUpdates {...props} />
        </div>
        {showsTranscript && (
          <section className={styles.transcript} aria-label={tr('通话记录')}>
            <h3 className={styles.heading}>{tr('通话记录')}</h3>
            {captions.turns.length > 0 || captions.pending ? (
              <CallCaptions captions={captions} peer={name} />
            ) : (
              <p>{tr('暂无记录')}</p>
            )}
          </section>
        )}
        <div className={styles.actions}>
          <CallButton
            icon="video"
            label={tr(phase === 'off' ? '打开摄像头' : '关闭摄像头')}
            onPicture
            isOff={phase === 'off' || phase === 'unavailable'}
            disabled={phase === 'waiting' || phase === 'unavailable'}
            onClick={() => props.onCameraToggle?.()}
          />
          <CallButton
            icon="refresh"
            label={tr('切换摄像头')}
            onPicture
            disabled={phase !== 'on' && phase !== 'off'}
            onClick={() => props.onCameraFlip?.()}
          />
          {props.extraActions}
          <CallButton
            icon="quote"
            label={tr(showsTranscript ? '收起转录稿' : '展开转录稿')}
            onPicture
            expanded={showsTranscript}
            onClick={() => setShowsTranscript(!showsTranscript)}
          />
          <CallButton
            ref={isOver ? primary : undefined}
            icon="phone"
            label={tr('挂断')}
            onPicture
            ends
            onClick={props.onHangUp}
          />
        </div>
      </div>
    </div>
  )
}

function Picture({ stream, facing }: Required<Pick<CallCameraState, 'stream' | 'facing'>>) {
  const tr = useTr()
  // A stream can't be written as an attribute, so it is set on the element itself.
  const show = (video: HTMLVideoElement | null) => {
    if (!video) return
    video.srcObject = stream
    return () => {
      // This lets go of the stream but doesn't stop its tracks; whoever opened the camera has to
      // do that.
      video.srcObject = null
    }
  }
  return (
    <video
      ref={show}
      className={styles.picture}
      data-facing={facing}
      aria-label={tr(facing === 'user' ? '前置摄像头' : '后置摄像头')}
      autoPlay
      playsInline
      muted
    />
  )
}

/**
 * Phases without an entry, such as `off`, get the fallback text in `NoPicture`.
 */
const phaseTexts: Partial<Record<CallCameraState['phase'], string>> = {
  waiting: '正在协商视频…',
  opening: '正在打开摄像头…',
}

function NoPicture({ camera: { phase, message } }: { camera: CallCameraState }) {
  const tr = useTr()
  // A message goes before the phase: `opening` without one gives '正在打开摄像头…', with one it gives the
  // message.
  const text = tr(message || (phaseTexts[phase] ?? '摄像头已停止'))
  // The text is also the key, so a changed message gets a new paragraph and `tellNews` is called
  // with that element.
  return (
    <div className={styles.nothing}>
      <Icon name="video" size={36} full />
      <p key={text} ref={message ? tellNews : undefined}>
        {text}
      </p>
    </div>
  )
}
