import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import styles from './OthersBotNotice.module.css'

/** Stands where one would write, but to somebody else's bot. */
export function OthersBotNotice() {
  const tr = useTr()
  return (
    <p className={styles.notice} role="status">
      <Icon name="robot" size={20} full />
      {tr('这是别人的机器人,只有它的主人能和它私聊')}
    </p>
  )
}
