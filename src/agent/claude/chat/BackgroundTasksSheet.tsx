/*
 * Shows an explanation together with the prompt text, and leaves both outcomes to its caller.
 * Nothing is written to the composer from here.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './BackgroundTasksSheet.module.css'
import { claudeBackgroundTaskPrompt } from './backgroundTaskPrompt.ts'

interface Props {
  /**
   * Has to close the sheet as well, because the insert button calls nothing else. `ClaudeChat`
   * passes a function that changes the draft, closes the sheet and then turns to the composer, in
   * this order.
   */
  onInsert: () => void
  close: Close
}

/** Explains why long tasks end with their turn, and what can be said to the agent about it. */
export function BackgroundTasksSheet({ onInsert, close }: Props) {
  const tr = useTr()
  return (
    <Sheet
      title={tr('后台任务须知')}
      close={close}
      actions={
        <>
          <Button size="tall" onClick={close}>
            {tr('取消')}
          </Button>
          <Button kind="primary" size="tall" onClick={onInsert}>
            {tr('插入提示词')}
          </Button>
        </>
      }
    >
      <p className={styles.text}>
        {tr(
          '手机接力里，Claude 每答完一轮它的进程就会退出，它在前台启动的长任务（构建 / dev server / 打包 / 长脚本）会被一起杀掉。',
        )}
      </p>
      <p className={styles.text}>
        {tr(
          '点下面「插入提示词」，会在输入框末尾加一段说明，告诉 Claude 把这类任务脱离进程组后台运行、写日志、报告路径 —— 这样任务能活过一轮，你下轮让它「看看进度」它去读日志即可。',
        )}
      </p>
      <pre className={styles.prompt}>{claudeBackgroundTaskPrompt}</pre>
    </Sheet>
  )
}
