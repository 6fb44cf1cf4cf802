/*
 * Shows the calls that the assistant proposes and offers one button, which declines them all. The
 * calls are read from the request's outboundCall, and the same list decides the wording of the
 * title and the blocks drawn by Call. Sending is left to the parent, which gets the answer through
 * onAnswer and hands back busy and error.
 */
import { useId } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import type { QuestionAnswer, QuestionRequest } from './asks.ts'
import own from './CallProposal.module.css'
import { type ProposedCall, readProposedCalls } from './proposedCalls.ts'
import question from './QuestionSheet.module.css'
import { RevealedText } from './RevealedText.tsx'
import styles from './request.module.css'

interface Props {
  request: QuestionRequest
  /** Why the last answer didn't arrive. */
  error?: string
  busy?: boolean
  onAnswer: (answer: QuestionAnswer) => void
  /**
   * Without it the bar with the minimise button is left out.
   */
  onFold?: () => void
}

/** The assistant wants to ring somebody up. Here that can be refused only. */
export function CallProposal({ request, error, busy, onAnswer, onFold }: Props) {
  const tr = useTr()
  const id = useId()
  const calls = readProposedCalls(request.outboundCall)
  // The sentence is translated with {n} still in it, and the number is put in when it is drawn.
  // Three calls give the plural with a 3; one call, or none, gives the singular.
  const title = tr(calls.length > 1 ? '要替你同时打这 {n} 通电话吗？' : '要替你打这通电话吗？')
  // The refusal names the option 'cancel' only if the request offers it. Otherwise the answer goes
  // out with nothing selected, so that no value is sent that the question doesn't know.
  const canCancel = request.options.some(({ value }) => value === 'cancel')
  return (
    <section ref={ignoreEarlyTaps} className={styles.request} aria-labelledby={id}>
      {onFold && (
        <div className={question.head}>
          {tr('助理提问')}
          <IconButton
            icon="minus"
            size={18}
            label={tr('最小化，先看聊天')}
            onMouseDown={preventButtonFocusSteal}
            onClick={onFold}
          />
        </div>
      )}
      <div className={styles.content}>
        <h2 id={id} className={styles.title}>
          {fillPlaceholders(title, { n: calls.length })}
        </h2>
        {request.question && <p className={styles.description}>{request.question}</p>}
        {calls.map((call, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same call may come twice
          <Call key={index} call={call} />
        ))}
        <p className={styles.hint}>{tr('这里还不能同意拨打，只能拒绝；要同意，请到电脑上确认。')}</p>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      <div className={`${styles.choices} ${own.alone}`}>
        <Button
          disabled={busy}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => onAnswer({ selected: canCancel ? ['cancel'] : [] })}
        >
          {tr('不打')}
        </Button>
      </div>
    </section>
  )
}

/**
 * Name and number are joined into one text before they are drawn. Of the lines below them only the
 * label is translated; the text beside it appears as it came.
 */
function Call({ call: { callee, number, lines } }: { call: ProposedCall }) {
  const tr = useTr()
  return (
    <div className={own.call}>
      <p className={own.callee}>
        <RevealedText text={`${callee} ${number}`} />
      </p>
      <dl>
        {lines.map(([label, text]) => (
          <div key={label}>
            <dt>{tr(label)}</dt>
            <dd>
              <RevealedText text={text} />
            </dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
