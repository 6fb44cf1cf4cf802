import { useTr } from '#i18n/locale.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import styles from './TextSheet.module.css'

/** The text of a message, to select from it as the phone does everywhere. */
export function TextSheet({ layer: { code, text }, onClose }: LayerProps<'text'>) {
  const tr = useTr()
  return (
    <Sheet title={tr('选择文字')} close={onClose}>
      <p className={styles.hint}>{tr('长按文字并拖动手柄选择,然后点复制')}</p>
      <div className={styles.text} data-code={code || undefined}>
        {text}
      </div>
    </Sheet>
  )
}
