/*
 * Lays out a call without a camera from top to bottom: names and clock, the disclosure, the orb
 * with the status under it, the captions, and the buttons. It keeps no state: all it shows is
 * worked out from the props on each render, and presses go straight to their callbacks. Unlike in
 * a video call, the captions are always in sight.
 */
import type { Ref } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { CallButton } from './CallButton.tsx'
import { CallCaptions } from './CallCaptions.tsx'
import { CallOrb } from './CallOrb.tsx'
import { CallUpdates } from './CallUpdates.tsx'
import {
  callStatus,
  callStatusLive,
  formatCallClock,
  isCallOver,
  type VoiceCallViewProps,
} from './callView.ts'
import styles from './VoiceStage.module.css'

/** A call that is only heard. `primary` is the button that gets the keyboard. */
export function VoiceStage(props: VoiceCallViewProps & { primary: Ref<HTMLButtonElement> }) {
  // `primary` sits on the button that minimises until the call is over, then on the one that hangs
  // up, so `CallScreen` finds one button to focus in either case.
  const { state, name, title, seconds, level, error, captions, primary } = props
  const tr = useTr()
  const isOver = isCallOver(props)
  // Narrower than `isOver`, which also holds after an error. With `state` 'listening' and an
  // error, nothing can be minimised any more, but the extra buttons stay and the last one still
  // reads '挂断' instead of '关闭'.
  const hasEnded = state === 'ended'
  return (
    <div className={styles.stage}>
      <div className={styles.grabber} aria-hidden="true" />
      <header className={styles.head}>
        <div className={styles.names}>
          <h2 className={styles.name}>{name}</h2>
          {title && <p className={styles.title}>{title}</p>}
        </div>
        <span className={styles.clock}>{formatCallClock(seconds)}</span>
        {!isOver && (
          <IconButton
            ref={primary}
            icon="chevronDown"
            label={tr('最小化')}
            title={tr('收起后可继续聊天，通话不会中断')}
            size={26}
            onClick={props.onMinimize}
          />
        )}
      </header>
      <p className={styles.disclosure}>
        <Icon name="sparkles" size={14} />
        {tr('AI 通话 · 声音由 AI 合成')}
      </p>
      <div className={styles.voice}>
        <div className={styles.orb}>
          <CallOrb state={state} level={level} />
        </div>
        <p
          role="status"
          aria-live={callStatusLive(props)}
          className={styles.state}
          data-error={Boolean(error) || undefined}
        >
          {callStatus(props, tr)}
        </p>
        <div className={styles.updates}>
          <CallUpdates {...props} />
        </div>
      </div>
      <div className={styles.captions}>
        <CallCaptions captions={captions} peer={name} />
      </div>
      <footer>
        <div className={styles.actions}>
          {!hasEnded && props.extraActions}
          <CallButton
            ref={isOver ? primary : undefined}
            icon="phone"
            ends
            label={tr(hasEnded ? '关闭' : '挂断')}
            onClick={props.onHangUp}
          />
        </div>
        <p className={styles.hint}>
          {tr(hasEnded ? '通话已结束' : '说话即可打断；最小化后，通话仍会继续。')}
        </p>
      </footer>
    </div>
  )
}
