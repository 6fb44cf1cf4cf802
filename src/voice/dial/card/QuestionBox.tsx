/*
 * Shows a question the callee asked during the call, with the time left and a field for the
 * answer. The question is announced when it appears, and the clock value comes from the parent, so
 * this code runs no timer. The answer goes through the dial client under both the dial's and the
 * question's id.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { OutboundDial } from '#shared/calls/dial.ts'
import { announce } from '#ui/announce.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { CallReplyInput } from '../CallReplyInput.tsx'
import type { DialClient } from '../DialClient.ts'
import { callCardTexts, callQuestionTexts, formatText } from '../dialTexts.ts'
import styles from './callCard.module.css'
import { secondsUntil } from './useCallClock.ts'

interface Props {
  client: DialClient
  dialId: string
  /**
   * Taken from the dial record's own type, so the two cannot drift apart.
   */
  question: NonNullable<OutboundDial['pendingQuestion']>
  now: number
}

/** What the callee wants to know right now. */
export function QuestionBox({ client, dialId, question: { id, text, expiresAt }, now }: Props) {
  const tr = useTr()
  // The effect below depends on this string, so clock ticks do not repeat the announcement, while
  // a new question text does.
  const told = `${tr(callQuestionTexts.title)} · ${text}`
  // Whoever asks waits for a minute only.
  useEffect(() => announce(told), [told])
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
    <div className={styles.question} role="group" aria-label={tr(callQuestionTexts.title)}>
      <div className={styles.questionHead}>
        <Glyph char="❓" />
        <h4>{tr(callQuestionTexts.title)}</h4>
        <SecondsLeft until={expiresAt} now={now} />
      </div>
      <p className={styles.asked}>{text}</p>
      <AnswerInput client={client} dialId={dialId} questionId={id} />
      <p className={styles.hint}>{tr(callCardTexts.questionHint)}</p>
    </div>
  )
}

export function SecondsLeft({ until, now }: { until: number | undefined; now: number }) {
  const tr = useTr()
  // A question without an expiry counts as 0 seconds, so it shows no countdown, just like one
  // whose time has run out.
  const seconds = until === undefined ? 0 : secondsUntil(until, now)
  if (seconds <= 0) return null
  return <span className={styles.time}>{formatText(tr, callCardTexts.secondsLeft, { n: seconds })}</span>
}

interface AnswerProps {
  client: DialClient
  dialId: string
  questionId: string
  disabled?: boolean
  onSent?: (answer: string) => void
}

/** The answer to a question of the callee, the same half-written one wherever the question is shown. */
export function AnswerInput({ client, dialId, questionId, disabled = false, onSent }: AnswerProps) {
  const { answer, answerPlaceholder, sending } = callQuestionTexts
  // The result is handed back to the input whether or not it succeeded, while onSent hears only of
  // an accepted answer.
  const submit = async (text: string) => {
    const result = await client.answer(dialId, questionId, text)
    if (result.ok) onSent?.(text)
    return result
  }
  // The key remounts the field for a new question, so state from the previous one is not carried
  // over. The draft name holds the same id, which ties unfinished text to its question.
  return (
    <CallReplyInput
      key={questionId}
      draft={`answer ${questionId}`}
      placeholder={answerPlaceholder}
      label={answer}
      action={answer}
      busyLabel={sending}
      urgent
      disabled={disabled}
      onSubmit={submit}
    />
  )
}
