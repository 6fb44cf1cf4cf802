/*
 * Draws the bar with the preview button, one choice of how things are sent and the confirm button.
 * The number picked comes from the selection store, the qualities from the picker's own state. The
 * footer also measures itself and publishes its height as a CSS property on its parent, since the
 * note on original videos comes and goes with the chosen quality.
 */
import { useLayoutEffect, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { countSuffix } from '../options/limits.ts'
import { imageQualityPreset } from '../options/qualities.ts'
import { ConfirmButton } from './ConfirmButton.tsx'
import { OriginalCheck } from './OriginalCheck.tsx'
import { usePicker } from './PickerContext.ts'
import styles from './PickerFooter.module.css'

export function PickerFooter() {
  const tr = useTr()
  const picker = usePicker()
  const { videoQuality } = useStore(picker)
  const footer = useRef<HTMLElement>(null)
  // A layout effect runs before the browser paints, so the height is known in the footer's first
  // frame. It needs no dependencies, as the observer follows later changes.
  useLayoutEffect(() => tellHeight(footer.current!), [])
  const count = useStore(picker.picked.selection, ({ order }) => order.length)
  return (
    <footer ref={footer} className={styles.footer}>
      <div className={styles.bar}>
        <Button kind="text" disabled={count === 0} onClick={() => picker.showPicked()}>
          {tr('预览')}
          {countSuffix(count)}
        </Button>
        <Choice />
        <ConfirmButton onConfirm={picker.confirm} />
      </div>
      {videoQuality === 'original' && (
        <p className={styles.note}>{tr('原始视频保留原文件，可能包含 GPS 等元数据')}</p>
      )}
    </footer>
  )
}

/** What lies above the footer has to know where it begins; a note can make it higher. */
function tellHeight(footer: HTMLElement) {
  // PickerBody returns a fragment, so the parent is the frame's element, and the grid and the
  // other parts in it inherit the property. An element wrapped around the footer would cut them
  // off from it.
  const page = footer.parentElement!
  const tell = () => page.style.setProperty('--picker-foot', `${footer.offsetHeight}px`)
  const sizes = new ResizeObserver(tell)
  sizes.observe(footer)
  // The observer reports only later, so the first height is set directly.
  tell()
  return () => {
    sizes.disconnect()
    // Without this, the frame would keep the height of a footer that is gone.
    page.style.removeProperty('--picker-foot')
  }
}

/** How things are sent, where that is for the user to say. */
function Choice() {
  const tr = useTr()
  const picker = usePicker()
  const { imageQuality, videoQuality, preparing } = useStore(picker)
  const { original, footHint } = picker.options
  // The first match wins: image quality, then video quality, then the checkbox for originals, and
  // the hint only when that is hidden. With both qualities set, only the one for images can be
  // changed here. Both sheets are locked while `preparing` holds.
  if (imageQuality) {
    return (
      <SelectSheet
        className={styles.choice}
        ariaLabel={tr('图片画质')}
        value={imageQuality}
        options={[
          { value: 'standard', label: `${tr('标清')} · ${imageQualityPreset('standard').maxSide}` },
          { value: 'high', label: `${tr('高清')} · ${imageQualityPreset('high').maxSide}` },
        ]}
        onChange={picker.chooseImageQuality}
        disabled={preparing}
        portal
      />
    )
  }
  if (videoQuality) {
    return (
      <SelectSheet
        className={styles.choice}
        ariaLabel={tr('视频画质')}
        value={videoQuality}
        options={[
          { value: 'standard', label: `${tr('标清')} · 1080p` },
          { value: 'original', label: tr('原始文件') },
        ]}
        onChange={picker.chooseVideoQuality}
        disabled={preparing}
        portal
      />
    )
  }
  if (original !== 'hide') return <OriginalCheck />
  return <span className={styles.hint}>{footHint}</span>
}
