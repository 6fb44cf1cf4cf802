/*
 * Draws code under a head with the language's name and a copy button, and has it coloured only
 * where a name could be read.
 */
import { useTr } from '#i18n/locale.ts'
import { CopyCodeButton } from './CopyCodeButton.tsx'
import styles from './code.module.css'
import { HighlightedCode } from './HighlightedCode.tsx'

export interface CodeProps {
  code: string
  language?: string
}

/** Code in a reply. */
export function CodeBlock({ code, language = '' }: CodeProps) {
  const tr = useTr()
  // Only the leading run counts: "ts title=x" gives "ts", "c++" stays whole, and "{.js}" gives no
  // name and so plain code.
  const name = /^[\w+#.-]+/.exec(language)?.[0] ?? ''
  return (
    <figure className={styles.block}>
      <figcaption className={styles.head}>
        {name || tr('代码')}
        <CopyCodeButton code={code} label={tr('复制代码')} copiedLabel={tr('已复制 ✓')} copiedFor={1400} />
      </figcaption>
      <pre className={styles.code}>
        {name ? <HighlightedCode key={name} code={code} language={name} /> : <code>{code}</code>}
      </pre>
    </figure>
  )
}
