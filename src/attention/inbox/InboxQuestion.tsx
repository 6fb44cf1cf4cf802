/*
 * Draws one question with its picture, options, text field and buttons, and passes what the user
 * decides to `onAnswer`. Choices and typed words are not component state: they are read from
 * `answerDrafts` under the question's id and written back through `keep`, so they outlast this
 * component. Every way to answer or refuse runs through `answer`, which settles consent first and
 * drops the draft only once `onAnswer` has resolved to true. After a failure the draft is
 * therefore still there to be sent again.
 */
import { type KeyboardEvent, useId } from 'react'
import { translateViewerText, useTr } from '#i18n/locale.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useStore } from '#ui/useStore.ts'
import { AskedAction } from '../answer/AskedAction.tsx'
import { answerDrafts, stillOffered } from '../answer/answerDrafts.ts'
import type { QuestionRequest } from '../answer/asks.ts'
import { LostImages } from '../answer/LostImages.tsx'
import { QuestionOptions } from '../answer/QuestionOptions.tsx'
import form from '../answer/QuestionSheet.module.css'
import request from '../answer/request.module.css'
import styles from './Inbox.module.css'

/**
 * An empty `selected` without `freeText` is a refusal, not an incomplete answer.
 */
interface Answer {
  selected: readonly string[]
  freeText?: string
}

interface Props {
  /** The question's. */
  id: string
  /** Another one may ask for something else. */
  revision: number
  request: QuestionRequest
  busy?: boolean
  error?: string
  /** True when the answer counts. */
  onAnswer: (answer: Answer) => Promise<boolean>
}

/**
 * Anchored at both ends, so a type such as `image/svg+xml` or one with parameters fails and no
 * picture is drawn. The type goes into a data URL as it came, which is why it is tested first.
 */
const pictureTypes = /^image\/(png|jpeg|webp|gif)$/

/** A question of an assistant, answered outside its conversation; both share what is half-written. */
export function InboxQuestion({ id, revision, request: asked, busy, error, onAnswer }: Props) {
  const tr = useTr()
  const heading = useId()
  const { question, options, multiSelect, imageBase64, imageMediaType = 'image/png' } = asked
  const draft = useStore(answerDrafts, ({ drafts }) => drafts.get(id))
  const typed = draft?.typed ?? ''
  // The draft is kept by id alone and may date from an earlier revision, so its choices are
  // matched against the options offered now before they are shown or sent.
  const selected = stillOffered(draft?.selected ?? [], options)
  const hasPictures = Boolean(draft?.images?.length)
  // Without options text is the only possible answer, so the field appears even if `allowFreeText`
  // is false.
  const takesText = asked.allowFreeText || options.length === 0
  const freeText = typed.trim()

  // The order of the spreads matters: the draft's other fields, such as its images, stay, the
  // matched choices replace the stored ones, and the change wins over both.
  const keep = (changes: { selected?: readonly string[]; typed?: string }) =>
    answerDrafts.keep(id, { ...draft, selected, typed, ...changes })
  // Consent is asked for before anything is sent; if it is denied, nothing happens and the draft
  // remains. A refusal, `{ selected: [] }`, skips consent, so a request can be cancelled without
  // it.
  const answer = async (answer: Answer) => {
    const isRefusal = answer.selected.length === 0 && !answer.freeText
    if (!isRefusal && !(await ensureAiConsent())) return
    if (await onAnswer(answer)) answerDrafts.drop(id)
  }
  // A single choice is sent at once and without the typed words. With several allowed, a tap only
  // toggles the draft: from ['a', 'b'], choosing 'a' keeps ['b'], and choosing 'c' keeps ['a',
  // 'b', 'c'].
  const choose = (value: string) => {
    if (!multiSelect) void answer({ selected: [value] })
    else if (selected.includes(value)) keep({ selected: selected.filter((other) => other !== value) })
    else keep({ selected: [...selected, value] })
  }
  const send = () => void answer({ selected, ...(freeText && { freeText }) })
  const sendOnEnter = (event: KeyboardEvent) => {
    // Enter that confirms an input method's composition must not send. The other conditions keep
    // an empty, repeated or picture-bearing answer back, as a key press isn't stopped by the
    // disabled button. Returning before `preventDefault` leaves the key its usual effect.
    if (event.key !== 'Enter' || isComposingKey(event.nativeEvent) || !freeText || busy || hasPictures) return
    event.preventDefault()
    send()
  }
  return (
    <section aria-labelledby={heading}>
      <h3 id={heading} className={request.title}>
        {question || translateViewerText('需要你回答')}
      </h3>
      <AskedAction {...asked} />
      {imageBase64 && pictureTypes.test(imageMediaType) && (
        <GivenPicture
          className={form.image}
          src={`data:${imageMediaType};base64,${imageBase64}`}
          alt={tr('问题附图')}
        />
      )}
      {options.length > 0 && (
        <div key={`options ${revision}`} ref={ignoreEarlyTaps}>
          <QuestionOptions
            options={options}
            multiple={multiSelect}
            selected={selected}
            busy={busy || (hasPictures && !multiSelect)}
            onChoose={choose}
          />
        </div>
      )}
      {takesText && (
        // biome-ignore lint/a11y/noStaticElementInteractions: the key comes from the field inside.
        <div className={form.free} onKeyDown={sendOnEnter}>
          <TextField
            label={tr('补充回答')}
            value={typed}
            readOnly={busy}
            // Words of one's own stand in place of a single choice.
            onChange={(typed) => keep(multiSelect ? { typed } : { typed, selected: [] })}
          />
        </div>
      )}
      <LostImages draft={draft} />
      {hasPictures && <p className={request.hint}>{tr('这条回答里的图片只能在原会话里发送')}</p>}
      {error && (
        <p role="alert" className={request.error}>
          {error}
        </p>
      )}
      <div key={`choices ${revision}`} ref={ignoreEarlyTaps} className={styles.choices}>
        <Button size="tall" disabled={busy} onClick={() => void answer({ selected: [] })}>
          {tr('取消这次请求')}
        </Button>
        {(takesText || multiSelect) && (
          <Button
            size="tall"
            kind="primary"
            disabled={busy || hasPictures || (!freeText && selected.length === 0)}
            onClick={send}
          >
            {tr(busy ? '正在提交…' : '提交回答')}
          </Button>
        )}
      </div>
    </section>
  )
}
