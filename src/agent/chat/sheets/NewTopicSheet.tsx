/*
 * Asks the user to confirm a new topic and says what becomes of the old one; the button only
 * reports the choice through onStart, so the archiving it describes is left to the caller.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './sheets.module.css'

interface Props {
  onStart: () => void
  close: Close
}

/** An AI colleague begins anew, with everything remembered. */
export function NewTopicSheet({ onStart, close }: Props) {
  const tr = useTr()
  const start = () => {
    // The sheet is told to close first, so onStart already runs behind it.
    close()
    onStart()
  }
  return (
    <Sheet
      title={tr('开始新话题')}
      close={close}
      actions={
        <Button size="tall" kind="primary" onClick={start}>
          {tr('开始新话题')}
        </Button>
      }
    >
      <p className={styles.note}>
        {tr(
          '之前的对话会整段归档（对话顶部「查看更早的」能翻到，他也能用 search_history 搜到），并给他留一条交接备忘。人设、记忆都不变。',
        )}
      </p>
    </Sheet>
  )
}
