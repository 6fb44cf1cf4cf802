/*
 * Shows a request as a sheet over the chat, in one of two forms. A secret request gets a private
 * field and a submit button; any other gets a button that leads to taking over the browser. The
 * request's options follow in both forms, and each answers at once. The typed value belongs to the
 * caller, so it can outlast the sheet being minimized.
 */
import { type FormEvent, useId } from 'react'
import { translateViewerText, useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { QuestionAnswer, QuestionRequest } from '../answer/asks.ts'
import { BrowserPromptSummary } from './BrowserPromptSummary.tsx'
import { browserAskOptionLabel, browserAskTitle } from './browserPrompt.ts'
import { PrivateField } from './PrivateField.tsx'
import styles from './SecretInputSheet.module.css'

interface Props {
  request: QuestionRequest
  /**
   * Not cleared here after an answer: the caller has to forget it.
   */
  value: string
  onChange: (value: string) => void
  /** Why the last answer didn't arrive. */
  error?: string
  onAnswer: (answer: QuestionAnswer) => void
  /**
   * Serves both as the sheet's close and as the text button's action; neither sends an answer.
   */
  onMinimize: Close
  onTakeover: () => void
}

/** The assistant can't go on alone: it needs a value that only the user knows, or their hand in its browser. */
export function SecretInputSheet(props: Props) {
  const { request, value, onChange, error, onAnswer, onMinimize, onTakeover } = props
  const tr = useTr()
  const id = useId()
  const { secret, options } = request
  // For a request that isn't secret, the `handled` option moves to the front: [skip, handled] is
  // shown as handled, skip. A secret request leaves this list empty, so its options keep their
  // order.
  const done = options.filter((option) => !secret && option.value === 'handled')
  const others = options.filter((option) => !done.includes(option))
  // The default is prevented in either form, as a native submission would reload the page. Any
  // non-empty value is sent unchanged, even one of spaces alone.
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (secret && value) onAnswer({ selected: [], freeText: value })
  }
  // Without options, a skip button answers with an empty selection, so the request can still be
  // settled without a value or a takeover.
  return (
    <Sheet
      unasked
      title={browserAskTitle(request, tr)}
      close={onMinimize}
      controls={
        <Button kind="text" aria-label={tr('收起，先看聊天')} onClick={onMinimize}>
          {translateViewerText('收起')}
        </Button>
      }
    >
      <form id={id} className={styles.form} onSubmit={submit}>
        <BrowserPromptSummary request={request} showTitle={false} />
        {error && <Notice tone="danger">{tr(error)}</Notice>}
        {secret ? (
          <>
            <PrivateField request={request} value={value} onChange={onChange} />
            <Button type="submit" kind="primary" size="tall" wide disabled={!value}>
              {tr('安全提交')}
            </Button>
          </>
        ) : (
          <Button kind="primary" size="tall" wide onClick={onTakeover}>
            {tr('接管电脑端浏览器')}
          </Button>
        )}
        {[...done, ...others].map((option) => (
          <Button key={option.value} size="tall" wide onClick={() => onAnswer({ selected: [option.value] })}>
            {browserAskOptionLabel(option, tr)}
          </Button>
        ))}
        {options.length === 0 && (
          <Button size="tall" wide onClick={() => onAnswer({ selected: [] })}>
            {tr('跳过')}
          </Button>
        )}
      </form>
    </Sheet>
  )
}
