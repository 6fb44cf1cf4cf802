import { useTr } from '#i18n/locale.ts'
import styles from './FormError.module.css'

/** What went wrong with a form as a whole. */
export function FormError({ text }: { text: string }) {
  const tr = useTr()
  return (
    text && (
      <p className={styles.error} role="alert">
        {tr(text)}
      </p>
    )
  )
}
