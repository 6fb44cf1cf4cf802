import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconFace } from '#ui/kit/Avatar.tsx'
import styles from './moving.module.css'

/** Stands in a private chat for a colleague that one of the two hands over to the other. */
export function HandoverMessageCard({ name, onOpen }: { name: string; onOpen: () => void }) {
  const tr = useTr()
  return (
    <button type="button" className={styles.card} onClick={onOpen}>
      <IconFace icon="robot" size={40} />
      <span className={styles.words}>
        {tr('AI 同事转交')}
        <b>{name}</b>
        {tr('点击查看转交详情和最新状态')}
      </span>
      <Icon name="chevronRight" size={16} />
    </button>
  )
}
