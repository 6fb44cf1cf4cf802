/*
 * Turns pointers, keys and the recorder's state into calls on one HoldToTalk, and shows what it
 * says back. The owner's callbacks start and stop the recorder, whose state returns through the
 * props and is passed on by effects. A press ends by its own pointer or key, by the time limit, or
 * because something interrupts it: a hidden page or pane, a lost window, a new layer or the back
 * action. The overlay is there as long as the press lasts.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import { useTr } from '#i18n/locale.ts'
import { lightImpact, selectionTick } from '#platform/plugins/haptics.ts'
import { PaneActiveContext, useBackHandlerWhen } from '#ui/layers/back.ts'
import { openLayers } from '#ui/layers/openLayers.ts'
import { showToast } from '#ui/layers/toast.ts'
import { HoldToTalk } from './HoldToTalk.ts'
import styles from './HoldToTalkBar.module.css'
import { TalkOverlay } from './TalkOverlay.tsx'

const noticeMs = 1500

interface Props {
  recording: boolean
  /** The recorder couldn't begin; its owner says why. */
  failed: boolean
  /** The recorder can't begin yet, because it is still busy with the last recording. */
  busy: boolean
  /** The longest recording; then it is sent. */
  maxMs: number
  /** How loud it is right now, 0 to 255. */
  level: number
  /** Says why nobody can talk now. */
  disabledLabel?: string | undefined
  onStart: () => void
  onSend: () => void
  onCancel: () => void
  /** The recording has to end, but nobody has let it go. */
  onInterrupt: () => void
}

/** Records while it is held: letting go sends, sliding up before drops. */
export function HoldToTalkBar({ recording, failed, busy, maxMs, level, disabledLabel, ...actions }: Props) {
  const tr = useTr()
  const bar = useRef<HTMLButtonElement>(null)
  // Made once and kept through all renders, since it carries the press that is going on.
  const [hold] = useState(() => new HoldToTalk())
  const view = useSyncExternalStore(hold.subscribe, hold.snapshot)
  const isHeld = view.phase !== 'idle'

  // Effect events read the newest props, so the effect that attaches them needn't run again when a
  // callback changes. Running again would interrupt the press, because its cleanup does so.
  const onStart = useEffectEvent(() => {
    void lightImpact()
    actions.onStart()
  })
  const onSend = useEffectEvent(() => actions.onSend())
  const onCancel = useEffectEvent(() => actions.onCancel())
  const onInterrupt = useEffectEvent(() => actions.onInterrupt())
  const takeNotice = useRef(() => {})
  const notify = useEffectEvent((notice: string) => {
    // The function kept from the last toast is called before the next one is shown.
    takeNotice.current()
    takeNotice.current = showToast(tr(notice), noticeMs)
  })
  useEffect(
    () =>
      hold.attach({
        onStart: () => onStart(),
        onSend: () => onSend(),
        onCancel: () => onCancel(),
        onInterrupt: () => onInterrupt(),
        onTooShort: () => notify('说话时间太短'),
        onUnheard: () => notify('没有录到声音'),
        onZone: () => void selectionTick(),
      }),
    [hold],
  )

  // Before a press this passes on false, which an idle hold ignores.
  useEffect(() => hold.recording(recording), [hold, recording])
  useEffect(() => {
    if (failed) hold.failed()
  }, [hold, failed])
  // Both are plain fields that the next tick reads; setting them doesn't render anything.
  useEffect(() => {
    hold.maxMs = maxMs
    hold.level = level
  }, [hold, maxMs, level])

  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    if (!isShown) hold.end('interrupt')
  }, [hold, isShown])
  useEffect(() => {
    const interruptWhenHidden = () => document.visibilityState === 'hidden' && hold.end('interrupt')
    document.addEventListener('visibilitychange', interruptWhenHidden)
    return () => document.removeEventListener('visibilitychange', interruptWhenHidden)
  }, [hold])
  // Whatever comes up takes the finger's place: another window, or something over this page.
  useEffect(() => {
    if (!isHeld) return
    const interrupt = () => hold.end('interrupt')
    const loseWindow = () => {
      // Has to be read before the interruption, which sets the phase back to idle.
      const isUnheard = hold.snapshot().phase === 'pressing'
      interrupt()
      // The phone's question whether it may listen stands over what is told now.
      if (isUnheard) window.addEventListener('focus', () => notify('没有录到声音'), { once: true })
    }
    // The layers open when the press begins are the measure: one that closes does no harm, one
    // more interrupts.
    const { length } = openLayers.snapshot().layers
    const stop = openLayers.subscribe(() => openLayers.snapshot().layers.length > length && interrupt())
    window.addEventListener('blur', loseWindow)
    return () => {
      stop()
      window.removeEventListener('blur', loseWindow)
    }
  }, [hold, isHeld])
  // While held, going back ends the press and is used up by it, so the page stays.
  useBackHandlerWhen(isHeld, () => {
    hold.end('interrupt')
    return true
  })

  // A recorder that still runs or is stopping would mix two recordings, so no new press begins
  // until both are over.
  const isReady = disabledLabel === undefined && !busy && !recording
  const onPointerDown = (event: PointerEvent<HTMLButtonElement>) => {
    if (disabledLabel !== undefined || isHeld || event.button !== 0) return
    // Comes before the check for readiness, so a press that comes too early is swallowed as well.
    event.preventDefault()
    if (!isReady) return
    // Moves and the release keep coming to the bar when the finger slides off it, as it does on
    // the way to cancelling.
    event.currentTarget.setPointerCapture(event.pointerId)
    hold.press(event.pointerId, event.clientY)
  }
  const onKeyDown = (event: KeyboardEvent<HTMLButtonElement>) => {
    // Stands before the check for a disabled label, so that Escape still drops a press if the
    // label appears meanwhile.
    if (event.key === 'Escape' && isHeld) {
      event.preventDefault()
      hold.end('escape')
    }
    if (disabledLabel !== undefined || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    // A held key repeats its event, and just the first may begin a press. A key has no place of
    // its own, so the bar's top edge stands in for the finger.
    if (!event.repeat && isReady) hold.press(event.key, event.currentTarget.getBoundingClientRect().top)
  }
  // Other inputs can't end the press. After a release the lost pointer capture arrives too, but by
  // then nobody holds the bar, and it does nothing.
  const endIfHeldBy = (input: number | string, reason: 'release' | 'interrupt') => {
    if (hold.isHeldBy(input)) hold.end(reason)
  }

  const heldText = view.inCancelZone ? '松开 取消' : '松开 发送'
  return (
    <>
      <button
        ref={bar}
        type="button"
        className={styles.bar}
        data-held={isHeld || undefined}
        data-cancel={view.inCancelZone || undefined}
        aria-label={disabledLabel ?? tr('按住说话')}
        aria-disabled={disabledLabel !== undefined}
        onPointerDown={onPointerDown}
        onPointerMove={(event) => hold.move(event.pointerId, event.clientY)}
        onPointerUp={(event) => endIfHeldBy(event.pointerId, 'release')}
        onPointerCancel={(event) => endIfHeldBy(event.pointerId, 'interrupt')}
        onLostPointerCapture={(event) => endIfHeldBy(event.pointerId, 'interrupt')}
        onKeyDown={onKeyDown}
        onKeyUp={(event) => endIfHeldBy(event.key, 'release')}
        onBlur={() => {
          // Once the focus is gone the key's release goes elsewhere, so the press would never end.
          // A finger doesn't need the focus and goes on.
          for (const key of ['Enter', ' ']) endIfHeldBy(key, 'interrupt')
        }}
        onContextMenu={(event) => event.preventDefault()}
      >
        {disabledLabel ?? tr(isHeld ? heldText : '按住 说话')}
      </button>
      {isHeld && <TalkOverlay bar={bar} view={view} maxMs={maxMs} />}
    </>
  )
}
