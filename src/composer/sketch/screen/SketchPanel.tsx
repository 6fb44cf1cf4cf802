/*
 * Offers the colours, the stroke width or letter size, the tools, and undo, redo and clearing, and
 * hands what is chosen to the pad. None of it is kept here: the parts subscribe to the pad and
 * draw themselves from its view. A chosen text shows its own colour and size in place of the
 * pad's. With the text tool the slider for letters replaces the row of stroke widths. The field's
 * ref is passed down because a slide takes the focus from it.
 */
import type { CSSProperties, MouseEvent, RefObject } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Slider } from '#ui/kit/Slider.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { hasContent, type PadView, selectedText } from '../pad/padView.ts'
import type { SketchPad } from '../pad/SketchPad.ts'
import { sketchColors, sketchTools, sketchWidths } from '../pad/sketchTools.ts'
import { formatPx, sketchSizeToSlider, sketchSliderToSize } from '../text/sketchFont.ts'
import styles from './SketchPanel.module.css'

interface Props {
  pad: SketchPad
  field: RefObject<HTMLTextAreaElement | null>
}

/**
 * Looked up by tool id, so a tool without an entry here doesn't compile.
 */
const toolIcons = {
  pen: 'pencil',
  eraser: 'eraser',
  rect: 'rect',
  ellipse: 'ellipse',
  arrow: 'arrow',
  text: 'letter',
} as const

/** Whoever writes on the paper goes on doing so; only a slider needs the press itself. */
const keepFocus = (event: MouseEvent) => {
  // Preventing the default of a mouse press keeps the focus in the text field. A range input is
  // left alone, since without its default it couldn't be dragged.
  if (!(event.target instanceof HTMLInputElement && event.target.type === 'range')) event.preventDefault()
}

/** Everything that one draws and writes with. */
export function SketchPanel({ pad, field }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  const view = useStore(pad)
  const { tool, canUndo, canRedo, typing, busy, error } = view
  // The chosen text comes first, so the pressed swatch is the colour of what is selected;
  // otherwise it is the one for the next shape.
  const { color } = selectedText(view) ?? view
  // Writing is ended before the question, so the pad has dealt with the open text by the time it
  // is cleared. If the pad doesn't end it, nothing is asked and nothing is cleared.
  const clear = async () => {
    if (!pad.endTyping()) return
    const question = {
      message: tr('清空画布？可撤销恢复。'),
      confirmText: tr('清空'),
      cancelText: tr('继续绘制'),
      danger: true,
    }
    if (await confirm(question)) pad.clear()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the focus where it is
    <div className={styles.panel} onMouseDown={keepFocus}>
      <fieldset className={styles.colors} aria-label={tr('颜色')} disabled={busy || tool === 'eraser'}>
        {sketchColors.map(({ value, label }) => (
          <button
            key={value}
            type="button"
            aria-label={tr(label)}
            aria-pressed={value === color}
            style={{ '--ink': value } as CSSProperties}
            onClick={() => pad.chooseColor(value)}
          />
        ))}
      </fieldset>
      {tool === 'text' ? <SizeSlider pad={pad} field={field} /> : <Widths pad={pad} />}
      <div role="toolbar" aria-label={tr('绘图工具')} className={styles.tools}>
        {sketchTools.map(({ id, label }) => (
          <button
            key={id}
            type="button"
            aria-pressed={id === tool}
            disabled={busy}
            onClick={() => pad.chooseTool(id)}
          >
            <Icon name={toolIcons[id]} size={22} full />
            {tr(label)}
          </button>
        ))}
      </div>
      <div className={styles.foot}>
        <IconButton
          icon="undo"
          label={tr('撤销')}
          disabled={busy || !(canUndo || typing)}
          onClick={pad.undo}
        />
        <IconButton
          icon="redo"
          label={tr('重做')}
          disabled={busy || Boolean(typing) || !canRedo}
          onClick={pad.redo}
        />
        <IconButton
          icon="trash"
          label={tr('清空')}
          disabled={busy || !hasContent(view)}
          onClick={() => void clear()}
        />
        {error ? (
          <p role="alert" className={styles.error}>
            {tr(error)}
          </p>
        ) : (
          <p className={styles.hint}>{tr(hintFor(view))}</p>
        )}
      </div>
    </div>
  )
}

/**
 * The order matters: open writing wins over the tool, and only the text tool tells a chosen text
 * from none.
 */
function hintFor({ typing, tool, selected }: PadView) {
  if (typing) return '直接输入，回车换行；点纸面即完成'
  if (tool !== 'text') return '画好后确定，添加为图片附件'
  return selected === undefined ? '点一下纸面，在那里写字' : '拖动移动；拖右下角改字号；再点一下改字'
}

/**
 * Segments works with strings, so a width goes in as '4' and comes back through Number. The bar in
 * each option is thinner than the stroke it stands for: 2 px gives a height of about 1.55, 16 px
 * about 8.9.
 */
function Widths({ pad }: { pad: SketchPad }) {
  const tr = useTr()
  const { width, busy } = useStore(pad)
  return (
    <div className={styles.widths}>
      <Segments
        label={tr('粗细')}
        options={sketchWidths.map((value) => ({
          value: String(value),
          label: `${value} px`,
          disabled: busy,
          icon: <i style={{ height: 0.5 + value / 1.9 }} />,
        }))}
        value={String(width)}
        onChange={(value) => pad.chooseWidth(Number(value))}
      />
    </div>
  )
}

/**
 * The slider runs over positions from 0 to 1000, not over pixels, and both conversions lie in
 * sketchFont: 48 px sits at 458. Letting go, a key coming up and losing the focus each end the
 * slide.
 */
function SizeSlider({ pad, field }: Props) {
  const tr = useTr()
  const view = useStore(pad)
  const { size } = selectedText(view) ?? view
  // The press on the slider took the focus, so a text still being written gets its field back. The
  // snapshot is read after the slide has ended, as the rendered view may be older.
  const end = () => {
    pad.endSlide()
    if (pad.snapshot().typing) field.current!.focus({ preventScroll: true })
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears when the slider is let go
    <div className={styles.size} onPointerUp={end} onKeyUp={pad.endSlide} onBlur={pad.endSlide}>
      <span>{tr('字号')}</span>
      <Slider
        label={tr('字号')}
        value={sketchSizeToSlider(size)}
        onChange={(position) => pad.chooseSize(sketchSliderToSize(position))}
        min={0}
        max={1000}
        valueText={formatPx(size)}
        disabled={view.busy}
      />
      <output>{formatPx(size)}</output>
    </div>
  )
}
