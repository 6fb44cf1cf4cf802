/*
 * Shows a question that came up during a call and takes the user's answer while the callee waits.
 * The report supplies the words; whether an answer is still possible comes from the followed
 * record of the call. On mount the shared record is expired so that a newer one is read. Closing
 * is remembered for good and also ends the following, whereas a known answer is shown in
 * preference to the closed notice.
 */
import { type ReactNode, useContext, useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { CallQuestionReport } from '#shared/calls/callReports.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { CallTranscriptLines } from '../card/CallTranscript.tsx'
import styles from '../card/callCard.module.css'
import { DetailsToggle } from '../card/DetailsToggle.tsx'
import { AnswerInput, SecondsLeft } from '../card/QuestionBox.tsx'
import { useCallClock } from '../card/useCallClock.ts'
import { DialClientContext } from '../DialClient.ts'
import { callCardTexts, dialIssueText, formatText, callQuestionTexts as texts } from '../dialTexts.ts'
import { useDialSnapshot } from '../useDialSnapshot.ts'
import { callQuestionState, callQuestionView, isAnswerOnItsWay, toldAnswer } from './callQuestion.ts'

interface Props {
  question: CallQuestionReport
  /** What has become of the message. */
  tag?: ReactNode
}

/** Something that a callee wants to know: as long as they wait on the line it can be answered. */
export function CallQuestionCard({ question: report, tag }: Props) {
  const tr = useTr()
  const card = useRef<HTMLElement>(null)
  const client = useContext(DialClientContext)
  const { dialId, questionId, callee, number, question, recent, earlierTurns } = callQuestionView(report)
  // Passed as a function, so the time is taken once, on the first render, and stays the mark that
  // `asOf` is measured against.
  const [appearedAt] = useState(Date.now)
  const [isClosed, setIsClosed] = useState(false)
  const [sent, setSent] = useState<string>()
  // Without a record `asOf` is 0, which is older than the card's appearance and so can't close the
  // question.
  const { dial, asOf = 0, final, issue } = useDialSnapshot(dialId, !isClosed, card)
  // The record that other cards share may be older than the question.
  useEffect(() => client?.dials.expire(dialId), [client, dialId])

  const state = callQuestionState(dial, questionId)
  const isPast = state === 'closed' && !isAnswerOnItsWay(questionId, dial, final)
  // A record from before the card appeared may not know the question yet, so it closes nothing
  // unless the call is over: for a card that appeared at 5000, one as of 4000 is passed over and
  // one as of 6000 counts. Setting state while rendering is fine here because `!isClosed` lets it
  // happen only once.
  if (!isClosed && isPast && (final || asOf >= appearedAt)) setIsClosed(true)
  const answer = toldAnswer(questionId, dial, final, sent)
  const isWaiting = state === 'waiting' && !isClosed && answer === undefined
  // Undefined as soon as nobody waits, which also stops the clock below from ticking.
  const expiresAt = isWaiting ? dial?.pendingQuestion?.expiresAt : undefined
  const now = useCallClock(expiresAt !== undefined)
  // Of an old question nothing is news.
  const [wasWaiting, setWasWaiting] = useState(false)
  // Remembered from the first moment of waiting, so the later answer or closing is announced. A
  // card that never saw the question open passes no ref and stays silent.
  if (isWaiting && !wasWaiting) setWasWaiting(true)
  const tell = wasWaiting ? tellNews : undefined
  // Once the question is answered or closed, a failed read no longer matters to the user and isn't
  // shown.
  const problem = !isClosed && answer === undefined ? dialIssueText(issue) : undefined
  return (
    <section ref={card} className={styles.card} data-waiting={isWaiting || undefined}>
      <header className={styles.questionHead}>
        <Glyph char="❓" />
        <h3>{tr(texts.title)}</h3>
        <SecondsLeft until={expiresAt} now={now} />
        {tag}
      </header>
      <div>
        <p className={styles.facts}>{[callee, number].filter(Boolean).join(' · ')}</p>
        <p>{question}</p>
      </div>
      {answer !== undefined ? (
        <p ref={tell} role="status" className={styles.success}>
          ✓ {tr(texts.sent)} 「{answer}」
        </p>
      ) : isClosed ? (
        <p ref={tell} className={styles.dim}>
          {tr(texts.closed)}
        </p>
      ) : (
        client &&
        issue !== 'missing' && (
          <div>
            <AnswerInput
              client={client}
              dialId={dialId}
              questionId={questionId}
              disabled={!isWaiting}
              onSent={setSent}
            />
            <p className={styles.hint}>{tr(isWaiting ? texts.waiting : callCardTexts.questionHint)}</p>
          </div>
        )
      )}
      {problem && <p className={styles.warning}>{tr(problem)}</p>}
      {recent.length > 0 && <SoFar lines={recent} earlierTurns={earlierTurns} />}
    </section>
  )
}

type SoFarProps = Pick<ReturnType<typeof callQuestionView>, 'earlierTurns'> & {
  lines: ReturnType<typeof callQuestionView>['recent']
}

function SoFar({ lines, earlierTurns }: SoFarProps) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  // Counts the turns left out of the message too: 3 lines and 4 earlier turns make 7.
  const count = formatText(tr, '{n} 句', { n: lines.length + earlierTurns })
  return (
    <>
      <div className={styles.foot}>
        <DetailsToggle label={`${tr(texts.soFar)} · ${count}`} isOpen={isOpen} onToggle={setIsOpen} />
      </div>
      {isOpen && (
        <div className={styles.details}>
          {earlierTurns > 0 && (
            <p className={styles.source}>
              {formatText(tr, '还有 {n} 句没放进这条消息', { n: earlierTurns })}
            </p>
          )}
          <CallTranscriptLines lines={lines} final />
        </div>
      )}
    </>
  )
}
