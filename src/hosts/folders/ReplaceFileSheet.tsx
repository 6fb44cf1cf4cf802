import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './sheets.module.css'

interface Props {
  name: string
  folder: string
  onReplace: () => void
  /** Without a word it stays as it is. */
  close: Close
}

/** Asks before an upload takes the place of a file on the computer. */
export function ReplaceFileSheet({ name, folder, onReplace, close }: Props) {
  const tr = useTr()
  return (
    <Sheet
      title={fillPlaceholders(tr('覆盖「{name}」？'), { name })}
      close={close}
      unasked
      actions={
        <>
          <Button size="tall" onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="danger" size="tall" onClick={onReplace}>
            {tr('覆盖')}
          </Button>
        </>
      }
    >
      <p className={styles.path}>{folder}</p>
      <p className={styles.note}>{tr('电脑的这个文件夹里已有同名文件，覆盖后原来的内容不可恢复。')}</p>
    </Sheet>
  )
}
