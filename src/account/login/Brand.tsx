/*
 * Draws the head of the sign-in screen; the icon's alt is empty because the name stands beside it
 * as text.
 */
import { useTr } from '#i18n/locale.ts'
import styles from './Brand.module.css'

export function Brand() {
  const tr = useTr()
  return (
    <header className={styles.brand}>
      <img src="./icon.svg" alt="" width="52" height="52" />
      <div>
        <h1 className={styles.name}>Pemberlo</h1>
        <p className={styles.tagline}>{tr('手机接力 · 远程控制你的桌面对话')}</p>
      </div>
    </header>
  )
}
