import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { capturePointer } from '#ui/gestures/capturePointer.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { canStart, directionFrom, type Interpreter, type Side } from '../Interpreter.ts'
import { isCaptionsOnly } from '../languagePairs.ts'
import { languageName } from '../languages.ts'
import styles from './HoldButtons.module.css'
import { LanguageLabel } from './LanguageLabel.tsx'

const sides = ['top', 'bottom'] as const

/** A button for each of two people. They are there twice, so that both sides of the phone have them at hand. */
export function HoldButtons({ interpreter }: { interpreter: Interpreter }) {
  return (
    <div className={styles.buttons}>
      <div className={styles.stack}>
        {sides.map((side) => (
          <HoldButton key={side} interpreter={interpreter} side={side} />
        ))}
      </div>
      <div className={styles.stack} aria-hidden="true">
        {sides.map((side) => (
          <HoldButton key={side} interpreter={interpreter} side={side} isCopy />
        ))}
      </div>
    </div>
  )
}

interface Props {
  interpreter: Interpreter
  side: Side
  /** For fingers and mice only. */
  isCopy?: boolean
}

function HoldButton({ interpreter, side, isCopy = false }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const view = useStore(interpreter)
  const isTappedForUser = useRef(false)
  const { phase, mode, turns } = view
  const direction = directionFrom(view, side)
  if (!direction) return null
  const { begin, finish } = interpreter
  const isBusy = phase !== 'idle'
  const isOwn = isBusy && turns.findLast((turn) => turn.mode === mode)?.side === side
  const isHeld = isOwn && phase !== 'finishing'
  // Voice messages say it in other words.
  const holdToSpeak = locale === 'zh' ? '按住说话' : 'Hold to speak'
  const hint = () => {
    if (isHeld) return tr('松开翻译')
    return isCaptionsOnly(direction) ? tr('仅字幕 · 无声音') : holdToSpeak
  }
  const byKey = {
    onKeyDown(event: KeyboardEvent) {
      if (!isHoldKey(event)) return
      // Or the same key would click as well.
      event.preventDefault()
      if (!event.repeat) begin(`k${side}`, side)
    },
    onKeyUp(event: KeyboardEvent) {
      if (!isHoldKey(event)) return
      event.preventDefault()
      finish(`k${side}`)
    },
    onBlur: () => finish(`k${side}`),
    // With assistive technology one activation begins and the next one ends.
    onClick(event: { detail: number }) {
      if (event.detail > 0 && !isTappedForUser.current) return
      if (isBusy) finish(`a${side}`)
      else begin(`a${side}`, side)
    },
  }
  return (
    <button
      type="button"
      className={styles.button}
      aria-label={`${languageName(direction.source, locale)} · ${holdToSpeak}`}
      aria-pressed={isHeld}
      // While the translation plays nothing begins. The focus stays all the same, for the next turn.
      aria-disabled={(isBusy && !isHeld) || undefined}
      disabled={!canStart(view) || (isBusy && !isOwn)}
      onPointerDown={(event) => {
        isTappedForUser.current = isMadeUp(event)
        if (!event.isPrimary || event.button !== 0 || isTappedForUser.current) return
        capturePointer(event)
        begin(`p${event.pointerId}`, side)
      }}
      onPointerUp={({ pointerId }) => finish(`p${pointerId}`)}
      onPointerCancel={({ pointerId }) => finish(`p${pointerId}`)}
      onLostPointerCapture={({ pointerId }) => finish(`p${pointerId}`)}
      onContextMenu={(event) => event.preventDefault()}
      {...(isCopy ? { tabIndex: -1, onMouseDown: (event) => event.preventDefault() } : byKey)}
    >
      <Icon name="mic" size={20} full />
      <LanguageLabel code={direction.source} />
      <small className={styles.hint}>{hint()}</small>
    </button>
  )
}

/**
 * A phone's screen reader taps for its user: a press and a click at once, of no finger's size, or as a mouse would. Some
 * browsers know no pressure of real mice either, but count their clicks.
 */
function isMadeUp({ pressure, width, height, pointerType, detail }: PointerEvent) {
  if (pressure > 0 || width > 1 || height > 1) return false
  return (width < 1 && height < 1) || (pointerType === 'mouse' && detail === 0)
}

const isHoldKey = ({ key }: KeyboardEvent) => key === ' ' || key === 'Enter'
