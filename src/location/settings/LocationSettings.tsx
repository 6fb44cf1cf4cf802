/*
 * Shows a foldable section for switching network location on and off. The state lives in a
 * `NetworkLocationControl`, which is loaded on mount and read through `useStore`; opening the
 * section reads the consent again, and the button inside changes it. Unmounting takes back a
 * question that is still open.
 */
import { useEffect, useId, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './LocationSettings.module.css'
import { NetworkLocationControl } from './NetworkLocationControl.ts'

const privacyPolicy = 'https://lbs.amap.com/pages/privacy/'

/** Wi-Fi and cell towers as a source of the position, where the phone has it. `row`: among the rows of a card. */
export function LocationSettings({ row = false }: { row?: boolean }) {
  const tr = useTr()
  const id = useId()
  // The initializer keeps one control for the life of the component; a new one on each render
  // would lose its state and the pending question.
  const [consent] = useState(() => new NetworkLocationControl())
  const [isOpen, setIsOpen] = useState(false)
  const { isThere, isGranted, isBusy, outcome } = useStore(consent)
  // `leave` is an arrow function held in a field, so it can be handed over as the cleanup without
  // losing `this`.
  useEffect(() => {
    void consent.loadNetworkLocationControl()
    return consent.leave
  }, [consent])
  // Nothing shows until the plug-in has reported that it is configured. The hooks stand above this
  // return because they must run on every render.
  if (!isThere) return null
  const toggle = () => {
    // The control drops a refresh while it is busy, so opening waits for a later tap; closing
    // works at any time.
    if (!isOpen && isBusy) return
    setIsOpen(!isOpen)
    // `isOpen` still holds the value from before the tap, so this runs on opening. It also clears
    // the outcome of the last change.
    if (!isOpen) void consent.refresh()
  }
  return (
    <div className={styles.settings} data-row={row || undefined}>
      <button
        type="button"
        className={styles.head}
        aria-expanded={isOpen}
        aria-controls={id}
        onClick={toggle}
      >
        {row && <Icon name="pin" size={18} full />}
        <span className={styles.title}>{tr('定位设置')}</span>
        <Icon name={isOpen ? 'chevronUp' : 'chevronDown'} size={16} />
      </button>
      {isOpen && (
        <div id={id} className={styles.body}>
          <h3>{tr('高德网络定位')}</h3>
          <p>{tr('使用附近 Wi-Fi 和基站改善室内定位。仅在你主动使用定位时获取，可以随时关闭。')}</p>
          <div className={styles.actions}>
            <Button size="small" disabled={isBusy} onClick={() => void consent.toggle()}>
              {isBusy ? tr('处理中…') : tr(isGranted ? '关闭网络定位' : '启用网络定位')}
            </Button>
            <a href={privacyPolicy} target="_blank" rel="noopener noreferrer">
              {tr('高德隐私政策')}
            </a>
          </div>
          <p role="status">
            {outcome && tr(outcome === 'changed' ? '已更新，重新定位时生效' : '定位设置未更改，请重试')}
          </p>
        </div>
      )}
    </div>
  )
}
