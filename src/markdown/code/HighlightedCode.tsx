import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { Recent } from '#shared/Recent.ts'
import styles from './code.module.css'
import { highlighterOf } from './highlighter.ts'

/** Code that is drawn again has its colours at once. */
const known = new Recent<string>(200)

const waitMs = 200
const msPerChar = 1 / 10

/** Code that gets its colours when there is time for it. While it grows, its newest lines are still plain. */
export function HighlightedCode({ code, language }: { code: string; language: string }) {
  const highlighter = highlighterOf(language)
  const highlight = useSyncExternalStore(highlighter.subscribe, highlighter.snapshot)
  const latest = useRef(code)
  const [colored, setColored] = useState(() => ({ code, html: known.get(`${language} ${code}`) }))
  const isBehind = highlight !== undefined && (colored.code !== code || colored.html === undefined)

  useEffect(() => {
    latest.current = code
  })
  useEffect(() => {
    if (!highlight || !isBehind) return
    const timer = setTimeout(
      () => {
        const next = latest.current
        const html = highlight(next) ?? ''
        setColored({ code: next, html: known.set(`${language} ${next}`, html) })
      },
      waitMs + colored.code.length * msPerChar,
    )
    return () => clearTimeout(timer)
  }, [highlight, isBehind, colored])

  if (!colored.html || !code.startsWith(colored.code)) return <code>{code}</code>
  return (
    <code className={styles.colored}>
      {/* biome-ignore lint/security/noDangerouslySetInnerHtml: the highlighter escapes the code */}
      <span dangerouslySetInnerHTML={{ __html: colored.html }} />
      {code.slice(colored.code.length)}
    </code>
  )
}
