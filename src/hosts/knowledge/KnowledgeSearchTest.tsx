/*
 * Sends a phrase to the search of one knowledge base and lists the hits, or shows the error in
 * their place. One search runs at a time, and the previous result stays visible until the next one
 * has its answer.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import styles from './KnowledgeBasePage.module.css'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeHit, readHits } from './knowledgeRecords.ts'

/**
 * Counted in UTF-16 units: a text of 300 is shown whole, one of 301 is cut to 300 and gets an
 * ellipsis.
 */
const longestShown = 300
/**
 * Goes out as the limit of the request; the reply isn't shortened here.
 */
const most = 10

/** Shows what an AI colleague would find. */
export function KnowledgeSearchTest({ call, kbId }: { call: KnowledgeCommand; kbId: string }) {
  const tr = useTr()
  const [text, setText] = useState('')
  const [isSearching, setSearching] = useState(false)
  // Holds hits or an error, told apart by which property exists. It is undefined before the first
  // answer, so the text for no hits can't appear until a search has really come back empty.
  const [result, setResult] = useState<{ hits: readonly KnowledgeHit[] } | { error: string }>()
  const search = async () => {
    const query = text.trim()
    // Blank text and a second submit during a search end here, before anything is sent.
    if (isSearching || !query) return
    setSearching(true)
    // A rejected call becomes a value as well, so the busy state is also lifted after a failure.
    const found = await call('kb.search', { kbId, query, limit: most }).then(
      (reply) => ({ hits: readHits(reply) }),
      (error) => ({ error: errorMessage(error) }),
    )
    setResult(found)
    setSearching(false)
  }
  return (
    <>
      <form
        className={styles.line}
        onSubmit={(event) => {
          event.preventDefault()
          void search()
        }}
      >
        <TextField
          label={tr('检索测试')}
          labelHidden
          placeholder={tr('输入一句话,看同事会检索到什么')}
          enterKeyHint="search"
          value={text}
          onChange={setText}
        />
        <Button type="submit" kind="primary" size="tall" busy={isSearching} disabled={!text.trim()}>
          {tr('检索')}
        </Button>
      </form>
      {result && 'error' in result && <Notice tone="danger">{tr(result.error)}</Notice>}
      {result && 'hits' in result && (
        <div className={styles.hits} role="status">
          {result.hits.length === 0 && (
            <p className={styles.empty}>{tr('没有命中——换个说法,或补充这条知识')}</p>
          )}
          {result.hits.map(({ question, source, text }, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a hit is nothing but its place in the answer.
            <article key={at} className={styles.hit}>
              <p className={styles.caption}>{source ?? tr('问答对')}</p>
              {question && <h3 className={styles.question}>{question}</h3>}
              <p>{text.length > longestShown ? `${text.slice(0, longestShown)}…` : text}</p>
            </article>
          ))}
        </div>
      )}
    </>
  )
}
