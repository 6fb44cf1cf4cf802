/*
 * Offers the usual look, the presets and a photo from the album as a thread's background. A cell
 * or a usable photo ends in `choose`, which reports the choice and then closes the sheet; a photo
 * that is too large leaves it open with a notice. The sheet stores nothing itself: `chosen` comes
 * from outside and only marks the current cell.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useIm } from '../../Im.ts'
import styles from './BackgroundSheet.module.css'
import { type ChatBackground, chatBackgroundPresets, chatBackgroundStyle } from './chatBackground.ts'
import { pickBackgroundPhoto } from './pickBackgroundPhoto.ts'

interface Props {
  chosen: ChatBackground | undefined
  onChoose: (background: ChatBackground | undefined) => void
  onClose: Close
}

/** What can lie behind a thread: nothing, a colour, or a photo. */
export function BackgroundSheet({ chosen, onChoose, onClose }: Props) {
  const tr = useTr()
  const { ctl } = useIm()
  const [isPicking, setIsPicking] = useState(false)
  const [isTooLarge, setIsTooLarge] = useState(false)
  // A ref, because `pick` must see the present state after its wait, not the one it was started
  // with.
  const isOpen = useRef(false)
  useEffect(() => {
    // Set in the effect and not only as a starting value, since React's strict mode runs the
    // cleanup once and then the effect again.
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  const choose = (background: ChatBackground | undefined) => {
    onChoose(background)
    onClose()
  }
  const pick = async () => {
    setIsPicking(true)
    setIsTooLarge(false)
    const photo = await pickBackgroundPhoto(ctl.httpAuth())
    // Picking may outlast the sheet; without this a late photo would still change the background
    // and call `onClose` again.
    if (!isOpen.current) return
    setIsPicking(false)
    // An empty result changes nothing and leaves the sheet open.
    if (photo === 'large') setIsTooLarge(true)
    else if (photo) choose(photo)
  }
  // The default cell has no background, so with nothing chosen both ids are undefined and it
  // counts as pressed; with a photo chosen, no cell does.
  const cells = [
    { id: 'default', label: '默认', background: undefined },
    ...chatBackgroundPresets.map(({ id, label }) => ({
      id,
      label,
      background: { kind: 'preset', id } as const,
    })),
  ]
  return (
    <Sheet
      title={tr('设置当前聊天背景')}
      close={onClose}
      actions={
        <Button size="tall" icon="image" wide busy={isPicking} onClick={() => void pick()}>
          {tr(isPicking ? '正在处理…' : '从相册选择')}
        </Button>
      }
    >
      <div className={styles.cells}>
        {cells.map(({ id, label, background }) => (
          <button
            key={id}
            type="button"
            className={styles.cell}
            aria-pressed={chosen?.kind !== 'image' && chosen?.id === background?.id}
            onClick={() => choose(background)}
          >
            <span className={styles.sample} style={chatBackgroundStyle(background)} />
            {tr(label)}
          </button>
        ))}
      </div>
      {isTooLarge && <Notice tone="danger">{tr('这张图太大，换一张小一点的')}</Notice>}
    </Sheet>
  )
}
