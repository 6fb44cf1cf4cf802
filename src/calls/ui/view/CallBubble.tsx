import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { openLayers } from '#ui/layers/openLayers.ts'
import { useStore } from '#ui/useStore.ts'
import styles from './CallBubble.module.css'
import { CallOrb } from './CallOrb.tsx'
import { callStatus, callStatusLive, formatCallClock, type VoiceCallViewProps } from './callView.ts'
import { makeRoom } from './makeRoom.ts'
import { useFloatingCallPosition } from './useFloatingCallPosition.ts'

const makeRoomForBubble = makeRoom(116)

/** The pet steps aside for it, and lists end above it. */
function float(place: HTMLElement | null) {
  const undo = [keepFree(place), makeRoomForBubble(place)]
  return () => {
    for (const step of undo) step?.()
  }
}

/** The minimised call, small enough to go on with anything else. */
export function CallBubble(props: VoiceCallViewProps) {
  const { state, name, seconds, level, cue, overlayPrompt, onRestore } = props
  const tr = useTr()
  const place = useFloatingCallPosition()
  // The buttons of a sheet stand where the bubble floats.
  const isUnderSheet = useStore(openLayers, ({ layers }) => layers.at(-1)?.kind === 'sheet')
  const button = useRef<HTMLButtonElement>(null)
  useLayoutEffect(() => button.current?.focus({ preventScroll: true }), [])
  const status = callStatus(props, tr)
  return (
    <div ref={float} className={styles.place} data-under={isUnderSheet || undefined} style={place}>
      {overlayPrompt && <OverlayOffer {...props} />}
      <button
        ref={button}
        type="button"
        className={styles.bubble}
        title={[name, status, tr('返回通话')].join(' · ')}
        aria-label={[tr('返回通话'), name, status].join(' · ')}
        onClick={onRestore}
      >
        <span className={styles.orb}>
          <CallOrb state={state} level={level} />
        </span>
        <span className={styles.label}>
          {state === 'connecting' ? tr('正在接通…') : `${tr('AI 通话中')} · ${formatCallClock(seconds)}`}
        </span>
      </button>
      <span role="status" aria-live={cue ? undefined : callStatusLive(props)} className={styles.unseen}>
        {cue ? `${status} · ${cue}` : status}
      </span>
    </div>
  )
}

function OverlayOffer({ onOverlayOpen, onOverlayLater }: VoiceCallViewProps) {
  const tr = useTr()
  return (
    <section ref={ignoreEarlyTaps} aria-label={tr('开启悬浮窗')} className={styles.offer}>
      <p>{tr('开启悬浮窗后，切到别的应用时通话小球会浮在上面，点一下就回到通话')}</p>
      <div className={styles.choices}>
        <Button kind="text" size="small" onClick={() => onOverlayLater?.()}>
          {tr('以后再说')}
        </Button>
        <Button kind="primary" size="small" onClick={() => onOverlayOpen?.()}>
          {tr('去开启')}
        </Button>
      </div>
    </section>
  )
}
