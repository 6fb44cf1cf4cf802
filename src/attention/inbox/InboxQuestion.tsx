import { type KeyboardEvent, useId, useState } from 'react'
import { trAttention, useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { answerDrafts } from '../answer/answerDrafts.ts'
import type { QuestionRequest } from '../answer/asks.ts'
import form from '../answer/QuestionForm.module.css'
import { QuestionOptions } from '../answer/QuestionOptions.tsx'
import request from '../answer/request.module.css'
import styles from './Inbox.module.css'

interface Answer {
  selected: readonly string[]
  freeText?: string
}

interface Props {
  /** The question's. */
  id: string
  request: QuestionRequest
  busy?: boolean
  error?: string
  /** True when the answer counts. */
  onAnswer: (answer: Answer) => Promise<boolean>
}

const pictureTypes = /^image\/(png|jpeg|webp|gif)$/

/** A question of an assistant, answered outside its conversation; both share what is half-written. */
export function InboxQuestion({ id, request: asked, busy, error, onAnswer }: Props) {
  const tr = useTr()
  const heading = useId()
  const { question, options, multiSelect, secret, imageBase64, imageMediaType = 'image/png' } = asked
  const draft = useStore(answerDrafts, ({ drafts }) => drafts.get(id))
  /** A password or the like lives only here. */
  const [privately, setPrivately] = useState('')
  const typed = secret ? privately : (draft?.typed ?? '')
  const selected = draft?.selected ?? []
  const takesText = asked.allowFreeText || secret || options.length === 0
  const freeText = typed.trim()

  const keep = (changes: { selected?: readonly string[]; typed?: string }) =>
    answerDrafts.keep(id, { selected, typed: secret ? '' : typed, ...changes })
  const answer = async (answer: Answer) => {
    setPrivately('')
    if (await onAnswer(answer)) answerDrafts.drop(id)
  }
  const choose = (value: string) => {
    if (busy) return
    if (!multiSelect) void answer({ selected: [value] })
    else if (selected.includes(value)) keep({ selected: selected.filter((other) => other !== value) })
    else keep({ selected: [...selected, value] })
  }
  const send = () => void answer({ selected, ...(freeText && { freeText }) })
  const sendOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || !freeText || busy) return
    event.preventDefault()
    send()
  }
  return (
    <section ref={ignoreEarlyTaps} aria-labelledby={heading}>
      <h3 id={heading} className={request.title}>
        {question || trAttention('需要你回答')}
      </h3>
      {imageBase64 && pictureTypes.test(imageMediaType) && (
        <img
          className={form.image}
          src={`data:${imageMediaType};base64,${imageBase64}`}
          alt={tr('问题附图')}
        />
      )}
      {options.length > 0 && (
        <QuestionOptions options={options} multiple={multiSelect} selected={selected} onChoose={choose} />
      )}
      {takesText && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the key comes from the field inside.
        <div className={form.free} onKeyDown={sendOnEnter}>
          <TextField
            label={tr(secret ? '私密输入' : '补充回答')}
            value={typed}
            onChange={(typed) => (secret ? setPrivately(typed) : keep({ typed }))}
            {...(secret && { type: 'password', autoComplete: 'off' })}
          />
        </div>
      )}
      {error && (
        <p role="alert" className={request.error}>
          {error}
        </p>
      )}
      <div className={styles.choices}>
        <Button size="tall" disabled={busy} onClick={() => void answer({ selected: [] })}>
          {tr('取消这次请求')}
        </Button>
        {(takesText || multiSelect) && (
          <Button
            size="tall"
            kind="primary"
            disabled={busy || (!freeText && selected.length === 0)}
            onClick={send}
          >
            {tr(busy ? '正在提交…' : '提交回答')}
          </Button>
        )}
      </div>
    </section>
  )
}
