/*
 * Offers the trash, permanent deletion or cancelling, and hands the chosen mode to onDelete. The
 * sheet stays open and locked until that promise resolves, then closes itself, so the caller does
 * the deleting but needn't close anything.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { DeleteMode } from './RemoteFolder.ts'
import styles from './sheets.module.css'

interface Props {
  name: string
  path: string
  dir: boolean
  onDelete: (mode: DeleteMode) => Promise<void>
  close: Close
}

/** Asks whether, and how finally, something on the computer is deleted. */
export function DeleteEntrySheet({ name, path, dir, onDelete, close }: Props) {
  const tr = useTr()
  // The mode under way, undefined before a choice; one value serves as both the lock and the mark
  // of the busy button.
  const [running, setRunning] = useState<DeleteMode>()
  const run = async (mode: DeleteMode) => {
    setRunning(mode)
    await onDelete(mode)
    close()
  }
  // While "trash" runs, its button shows as busy, the permanent and cancel buttons are disabled,
  // and mayClose refuses to let the sheet go.
  const isBusy = running !== undefined
  return (
    <Sheet title={tr('删除「') + name + tr('」?')} close={close} mayClose={() => !isBusy}>
      <p className={styles.path}>{path}</p>
      <p className={styles.note}>
        {tr('从这台电脑上删除:放进回收站可以找回,直接删除不可恢复。')}
        {dir && ` ${tr('整个文件夹连同里面的内容会一起删除。')}`}
      </p>
      <div className={styles.choices}>
        <Button
          size="tall"
          busy={running === 'trash'}
          disabled={isBusy && running !== 'trash'}
          onClick={() => void run('trash')}
        >
          {running === 'trash' ? tr('删除中…') : tr('删除到回收站')}
        </Button>
        <Button
          kind="danger"
          size="tall"
          busy={running === 'permanent'}
          disabled={isBusy && running !== 'permanent'}
          onClick={() => void run('permanent')}
        >
          {tr('直接删除')}
        </Button>
        <Button size="tall" disabled={isBusy} onClick={close}>
          {tr('取消')}
        </Button>
      </div>
    </Sheet>
  )
}
