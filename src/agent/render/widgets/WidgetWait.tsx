import { useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import styles from './WidgetFrame.module.css'

/** Stands for a widget of which there is nothing to draw yet. */
export function WidgetWait() {
  const tr = useTr()
  return (
    <p role="status" className={styles.wait}>
      <Glyph char="🎨" /> {tr('正在渲染 widget…')}
    </p>
  )
}
