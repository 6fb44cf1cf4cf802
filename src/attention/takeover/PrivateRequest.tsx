/*
 * Asks for a private value in a form that keeps the typed text in its own state. Each way of
 * answering goes through one local function, which empties the field before handing the answer to
 * the caller. Submitting sends the text with any options marked so far, while an option of a
 * single-choice request answers by itself. The caller reports progress and failure back through
 * `busy` and `error`.
 */
import { type FormEvent, useId, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { AskedAction } from '../answer/AskedAction.tsx'
import type { QuestionAnswer, QuestionRequest } from '../answer/asks.ts'
import { Folded } from '../answer/Folded.tsx'
import { BrowserPromptSummary, siteOf } from './BrowserPromptSummary.tsx'
import { browserAskOptionLabel, browserAskTitle } from './browserPrompt.ts'
import { PrivateField } from './PrivateField.tsx'
import styles from './SecretInputSheet.module.css'

interface Props {
  request: QuestionRequest
  busy?: boolean
  /**
   * Shown as it comes, without translation here.
   */
  error?: string
  onAnswer: (answer: QuestionAnswer) => void
}

/** A private value that an assistant asks for, given outside its conversation. */
export function PrivateRequest({ request, busy, error, onAnswer }: Props) {
  const tr = useTr()
  const heading = useId()
  const [value, setValue] = useState('')
  // Filled for multi-select requests alone; a single choice is answered without being stored.
  const [selected, setSelected] = useState<readonly string[]>([])
  const { options, multiSelect, description, command, paths = [] } = request
  // The text is cleared before the outcome is known, so after an error the user types it again.
  // Marked options stay marked.
  const answer = (answer: QuestionAnswer) => {
    setValue('')
    onAnswer(answer)
  }
  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Trimming only tests for blank input: " 12 " is sent with its spaces, since they may belong
    // to a password. The `busy` check stops a second submission even if the form is submitted
    // without its button.
    if (value.trim() && !busy) answer({ selected, freeText: value })
  }
  // A single choice is sent at once and leaves out any typed text. With multi-select a tap
  // toggles: from [a], tapping b gives [a, b], and tapping a then gives [b]; the list goes out
  // with the text on submit.
  const choose = (option: string) => {
    if (!multiSelect) answer({ selected: [option] })
    else if (selected.includes(option)) setSelected(selected.filter((other) => other !== option))
    else setSelected([...selected, option])
  }
  // Cancel appears when the request has no options of its own, and answers with an empty
  // selection. `aria-pressed` is left undefined for single choices, so those buttons aren't
  // announced as toggles.
  return (
    <form ref={ignoreEarlyTaps} className={styles.form} aria-labelledby={heading} onSubmit={submit}>
      <div>
        <h3 id={heading} className={styles.title}>
          {browserAskTitle(request, tr)}
        </h3>
        <p className={styles.site}>{siteOf(request, tr)}</p>
      </div>
      <PrivateField autoFocus readOnly={busy} request={request} value={value} onChange={setValue} />
      {error && <Notice tone="danger">{error}</Notice>}
      <Button type="submit" kind="primary" size="tall" wide disabled={busy || !value.trim()}>
        {tr(busy ? '提交中…' : '提交')}
      </Button>
      {options.map((option) => (
        <Button
          key={option.value}
          size="tall"
          wide
          disabled={busy}
          aria-pressed={multiSelect ? selected.includes(option.value) : undefined}
          onClick={() => choose(option.value)}
        >
          {browserAskOptionLabel(option, tr)}
        </Button>
      ))}
      {options.length === 0 && (
        <Button size="tall" wide disabled={busy} onClick={() => answer({ selected: [] })}>
          {tr('取消')}
        </Button>
      )}
      <BrowserPromptSummary request={request} showTitle={false} showSite={false} />
      {(description || command || paths.length > 0) && (
        <Folded label={tr('操作详情')}>
          <AskedAction description={description} command={command} paths={paths} />
        </Folded>
      )}
    </form>
  )
}
