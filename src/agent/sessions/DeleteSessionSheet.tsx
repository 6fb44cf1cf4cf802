/*
 * Asks for confirmation and deletes nothing itself: cancelling only closes the sheet, confirming
 * also calls onDelete. The warning about a running task appears only while isWorking is set.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './DeleteSessionSheet.module.css'

interface Props {
  title: string
  /** The assistant is at work in it. */
  isWorking: boolean
  onDelete: () => void
  close: Close
}

/** Asks before a session is deleted on its computer. */
export function DeleteSessionSheet({ title, isWorking, onDelete, close }: Props) {
  const tr = useTr()
  return (
    <Sheet
      title={tr('删除对话')}
      close={close}
      actions={
        <>
          <Button size="tall" onClick={close}>
            {tr('取消')}
          </Button>
          <Button
            size="tall"
            kind="danger"
            onClick={() => {
              // Closing comes first, so the sheet is told to go even if onDelete throws. Nothing
              // waits for onDelete here, so its caller has to deal with a deletion that fails.
              close()
              onDelete()
            }}
          >
            {tr('删除')}
          </Button>
        </>
      }
    >
      <p className={styles.question}>{`${tr('确定删除「')}${title}${tr('」？')}`}</p>
      {isWorking && <p>{tr('AI 正在这个对话里工作,删除后任务会停止。')}</p>}
      <p className={styles.hint}>{tr('电脑端会同步删除,不可恢复。')}</p>
    </Sheet>
  )
}
