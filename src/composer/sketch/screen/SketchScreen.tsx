/*
 * Puts the whole sketch dialog together: the head with cancel and confirm, the choice of format,
 * the paper and the panel. It creates the ref of the text field and gives it to paper and panel,
 * so that both can focus the same field. Leaving goes in steps, each undoing the innermost thing
 * that is open, and only the last asks about the drawing. What happens on confirming or discarding
 * is up to the parent.
 */
import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useDialog } from '#ui/layers/useDialog.ts'
import { useStore } from '#ui/useStore.ts'
import { preventButtonFocusSteal } from '../../preventButtonFocusSteal.ts'
import { formatOf, sketchCanvasPresets } from '../document/sketchDocument.ts'
import { hasContent } from '../pad/padView.ts'
import type { SketchPad } from '../pad/SketchPad.ts'
import { SketchPanel } from './SketchPanel.tsx'
import { SketchPaper } from './SketchPaper.tsx'
import styles from './SketchScreen.module.css'
import { usePadKeys } from './usePadKeys.ts'

interface Props {
  pad: SketchPad
  onConfirm: () => void
  onDiscard: () => void
}

/**
 * Keyed by the ids of the canvas presets.
 */
const formatIcons = { landscape: 'rect', portrait: 'tallRect', square: 'square' } as const

export function SketchScreen({ pad, onConfirm, onDiscard }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const screen = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const view = useStore(pad)
  const { document: doc, typing, busy } = view
  const isTyping = typing !== undefined

  // An empty pad closes without a question. A gesture in progress counts as something to lose,
  // even if no shape has come of it yet.
  const askToClose = async () => {
    const { gesture } = pad.snapshot()
    const question = {
      message: tr('放弃草稿？未保存的内容将丢失。'),
      confirmText: tr('放弃'),
      cancelText: tr('继续绘制'),
      danger: true,
    }
    if ((!pad.hasContent && !gesture) || (await confirm(question))) onDiscard()
  }
  // Does nothing while the picture is handed over. Writing is cancelled before closing comes up,
  // so going back once from an open text leaves the dialog standing.
  const goBack = () => {
    if (pad.snapshot().busy) return
    if (pad.snapshot().typing) pad.cancelTyping()
    else void askToClose()
  }
  // Escape goes through more steps than back does. With a text chosen, the first press only
  // deselects it and the next one asks to close. While writing, a gesture or selection is passed
  // over and goBack cancels the text.
  const stepOut = () => {
    const { gesture, selected, typing } = pad.snapshot()
    if (!typing && gesture) pad.drop()
    else if (!typing && selected !== undefined) pad.deselect()
    else goBack()
  }
  // Back and Escape differ here, while the key listener below gets the same stepOut, so Escape
  // means one thing by either way.
  useDialog(screen, goBack, { onEscape: stepOut })
  usePadKeys(pad, stepOut)

  return (
    <div
      ref={screen}
      role="dialog"
      aria-modal="true"
      aria-label={tr('打开画布')}
      tabIndex={-1}
      className={styles.screen}
    >
      <header className={styles.head}>
        <Button kind="text" disabled={busy || isTyping} onClick={() => void askToClose()}>
          {tr('取消')}
        </Button>
        <h2 className={styles.title}>
          {tr('打开画布')}
          <Tag>{`${doc.width} × ${doc.height}`}</Tag>
        </h2>
        <Button
          kind="primary"
          busy={busy}
          disabled={!hasContent(view)}
          onMouseDown={preventButtonFocusSteal}
          onClick={onConfirm}
        >
          {tr(busy ? '正在添加' : '确定')}
        </Button>
      </header>
      <div className={styles.formats}>
        {isTyping ? (
          <Button wide onMouseDown={preventButtonFocusSteal} onClick={pad.cancelTyping}>
            {tr('取消输入')}
          </Button>
        ) : (
          <Segments
            label={tr('画布方向')}
            options={sketchCanvasPresets.map(({ id, label }) => ({
              value: id,
              label: tr(label),
              disabled: busy,
              icon: <Icon name={formatIcons[id]} size={16} />,
            }))}
            value={formatOf(doc)}
            onChange={(format) => pad.chooseFormat(sketchCanvasPresets.find(({ id }) => id === format)!)}
          />
        )}
      </div>
      <SketchPaper pad={pad} field={field} />
      <SketchPanel pad={pad} field={field} />
    </div>
  )
}
