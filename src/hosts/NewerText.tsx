import { useTr } from '#i18n/locale.ts'
import styles from './NewerText.module.css'

const reveal = (element: HTMLElement | null) => element?.scrollIntoView({ block: 'nearest' })

/** What another device has saved while somebody was writing over it: they read it before theirs takes its place. */
export function NewerText({ text }: { text: string }) {
  const tr = useTr()
  return (
    <section ref={reveal} className={styles.newer}>
      <p>{tr('刚在别处改过，再次保存会替换现在的内容：')}</p>
      <p className={styles.words} dir="auto">
        {text || tr('（空）')}
      </p>
    </section>
  )
}
