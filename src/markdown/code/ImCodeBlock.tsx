/*
 * Draws code in one colour under a head with the language as it was given, or "code" without one,
 * and a copy button that confirms for 1.8 seconds.
 */
import { useTr } from '#i18n/locale.ts'
import { CopyCodeButton } from './CopyCodeButton.tsx'
import styles from './code.module.css'

/** Code in a chat. */
export function ImCodeBlock({ lang, code }: { lang?: string; code: string }) {
  const tr = useTr()
  return (
    <figure className={styles.block}>
      <figcaption className={styles.head}>
        {lang || 'code'}
        <CopyCodeButton code={code} copiedLabel={tr('已复制')} copiedFor={1800} />
      </figcaption>
      <pre className={styles.code}>
        <code>{code}</code>
      </pre>
    </figure>
  )
}
