/*
 * Draws the button that names the current assistant, tells its connection state and calls onOpen
 * when pressed. It keeps no state: whether the dialog is open comes from the parent.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconFace } from '#ui/kit/Avatar.tsx'
import styles from './AssistantSwitchButton.module.css'

interface Props {
  name: string
  isCloud: boolean
  online: boolean
  restoring?: boolean
  open: boolean
  onOpen: () => void
}

/** Whose assistant this is, and the way to another one. */
export function AssistantSwitchButton({ name, isCloud, online, restoring, open, onOpen }: Props) {
  const tr = useTr()
  // Restoring wins over online: with both true the text says connecting, and data-online is left
  // off too, as undefined drops the attribute where false would be written out.
  const state = restoring ? tr('正在连接，请稍候…') : online ? tr('在线') : tr('离线')
  return (
    <button
      type="button"
      className={styles.button}
      aria-haspopup="dialog"
      aria-expanded={open}
      aria-label={`${name} · ${state} · ${tr('切换助理(或在消息里下拉)')}`}
      title={tr('下拉消息区或点此切换助理')}
      onClick={onOpen}
    >
      <IconFace icon={isCloud ? 'globe' : 'laptop'} size={36} />
      <span className={styles.text}>
        <span className={styles.name}>
          <bdi className={styles.words}>{name}</bdi>
          <Icon name="chevronDown" size={18} />
        </span>
        <span className={styles.state} data-online={(online && !restoring) || undefined}>
          {state}
        </span>
      </span>
    </button>
  )
}
