import { type CSSProperties, useEffect, useEffectEvent, useRef, useState, useSyncExternalStore } from 'react'
import { flushSync } from 'react-dom'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useRemoteTr } from '../../../remoteTr.ts'
import type { RemoteInput } from '../../protocol/remoteInput.ts'
import { focusedRemoteField, focusRemoteField } from '../remoteField.ts'
import { ComputerKeys } from './ComputerKeys.tsx'
import type { KeyboardMode, KeyboardPreference } from './KeyboardPreference.ts'
import { RemoteTextField } from './RemoteTextField.tsx'
import styles from './SoftKeyboard.module.css'

/** So long the phone's keyboard takes to come up in place of the drawn one. */
const transitionMs = 350
/** On its way up and down it is measured at heights that it doesn't keep. */
const steadyMs = 150

interface Props {
  /** The controlled computer's. */
  platform?: string | undefined
  /** Stays the same function for as long as the keyboard is shown. */
  send: (input: RemoteInput) => void
  /** Whether anything may be typed at the moment. */
  connected: boolean
  onClose: () => void
  /** Another number whenever the computer was told to let go of everything. */
  releaseVersion?: number
  /** Stands as a column beside the picture. */
  sideKeyboard?: boolean
  preference: KeyboardPreference
  /** Names the layout of the screen for which the phone's keyboard is measured. */
  layoutKey: string
  /** The height of the phone's keyboard. */
  imeHeight?: number
  bottomSafeArea?: number | undefined
}

/** Types on the controlled computer, with the phone's own keyboard or with a drawn one. */
export function SoftKeyboard({
  platform,
  send,
  connected,
  onClose,
  releaseVersion = 0,
  sideKeyboard = false,
  preference,
  layoutKey,
  imeHeight = 0,
  bottomSafeArea,
}: Props) {
  const tr = useRemoteTr()
  const panel = useRef<HTMLElement>(null)
  const header = useRef<HTMLElement>(null)
  const { mode, measured } = useSyncExternalStore(preference.subscribe, preference.snapshot)
  const [transition, setTransition] = useState<number>()

  useEffect(() => {
    if (transition === undefined) return
    const timer = setTimeout(() => setTransition(undefined), transitionMs)
    return () => clearTimeout(timer)
  }, [transition])

  useEffect(() => {
    if (mode !== 'ime' || imeHeight <= 0) return
    const timer = setTimeout(() => preference.measure(layoutKey, imeHeight), steadyMs)
    return () => clearTimeout(timer)
  }, [preference, mode, layoutKey, imeHeight])

  /** The layout in which the phone's keyboard was up. */
  const upIn = useRef<string>(undefined)
  const dismissed = useEffectEvent(onClose)
  useEffect(() => {
    const wasUp = upIn.current === layoutKey
    upIn.current = mode === 'ime' && imeHeight > 1 ? layoutKey : undefined
    if (mode === 'ime' && wasUp && imeHeight <= 1) dismissed()
  }, [mode, layoutKey, imeHeight])

  const choose = (next: KeyboardMode) => {
    if (next !== mode) {
      const area = sizeOf(panel, sideKeyboard) - sizeOf(header, sideKeyboard) - 2
      focusedRemoteField()?.blur()
      flushSync(() => {
        preference.choose(next)
        setTransition(next === 'ime' ? Math.max(0, area) : undefined)
      })
    }
    if (next === 'ime' && connected && panel.current) focusRemoteField(panel.current)
  }

  const keyArea = measured?.layoutKey === layoutKey ? `${measured.height}px` : undefined
  const tab = (value: KeyboardMode, label: string) => (
    <button type="button" role="tab" aria-selected={mode === value} onClick={() => choose(value)}>
      {label}
    </button>
  )
  return (
    <section
      ref={panel}
      className={styles.panel}
      aria-label={tr('键盘')}
      data-side={sideKeyboard || undefined}
      data-reserve-keys={mode === 'pc' || transition !== undefined || undefined}
      style={
        {
          '--ime-height': `${imeHeight}px`,
          '--resting-bottom': bottomSafeArea === undefined ? undefined : `${bottomSafeArea}px`,
          '--key-area': transition === undefined ? keyArea : `calc(${transition}px + var(--resting))`,
        } as CSSProperties
      }
    >
      <header ref={header} className={styles.header}>
        <div role="tablist" aria-label={tr('键盘输入方式')} className={styles.modes}>
          {tab('ime', tr('输入法'))}
          {tab('pc', tr('电脑键盘'))}
        </div>
        <IconButton icon="close" label={tr('关闭键盘')} onClick={onClose} />
      </header>
      {mode === 'ime' ? (
        <RemoteTextField
          platform={platform}
          send={send}
          connected={connected}
          releaseVersion={releaseVersion}
        />
      ) : (
        <ComputerKeys platform={platform} send={send} connected={connected} releaseVersion={releaseVersion} />
      )}
    </section>
  )
}

function sizeOf({ current }: { current: HTMLElement | null }, sideways: boolean) {
  return (sideways ? current?.offsetWidth : current?.offsetHeight) ?? 0
}
