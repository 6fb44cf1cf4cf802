/*
 * Shows a fixed sheet that explains the automatic reminders in the group. It has no state and
 * sends no request; closing it is left to the onClose that it is given.
 */
import { useTr } from '#i18n/locale.ts'
import { IconFace } from '#ui/kit/Avatar.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'
import styles from './group.module.css'

/** Tells who it is that reminds the group of its to-dos. */
export function TodoHelperSheet({ onClose }: LayerProps<'todoHelper'>) {
  const tr = useTr()
  return (
    <Sheet title={tr('群助手')} close={onClose}>
      <div className={styles.helper}>
        <IconFace icon="todo" />
        <div>
          <p className={styles.name}>{tr('待办助手')}</p>
          <p className={styles.words}>{tr('群里的自动提醒,不是一个账号')}</p>
        </div>
      </div>
      <p className={styles.words}>
        {tr('待办到期时它会在群里说一声;如果是谁设的提醒,还会 @ 那个人。它不会看聊天记录,也不能被 @。')}
      </p>
    </Sheet>
  )
}
