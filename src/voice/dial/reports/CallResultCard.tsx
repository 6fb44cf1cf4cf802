/*
 * Shows how a call ended: outcome, facts, its place among retries and batches, and what was said.
 * Everything is first drawn from the report in the message, by way of `callResultView`. When that
 * transcript is incomplete, the user can load the relay's record, which then replaces the report's
 * lines and is also put into the shared store for other cards.
 */
import { type ReactNode, useContext, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { CallResultReport } from '#shared/calls/callReports.ts'
import { formatCallTime } from '#shared/calls/callTimes.ts'
import { Button } from '#ui/kit/Button.tsx'
import { dialTranscriptLines } from '../callLines.ts'
import { CallHead } from '../card/CallHead.tsx'
import { CallTranscriptLines } from '../card/CallTranscript.tsx'
import styles from '../card/callCard.module.css'
import { DetailsToggle } from '../card/DetailsToggle.tsx'
import { DialClientContext } from '../DialClient.ts'
import {
  type CallLine,
  callCardTexts,
  dialIssueText,
  formatText,
  callResultTexts as texts,
} from '../dialTexts.ts'
import { type CallResultView, callDurationText, callResultView } from './callResultView.ts'

interface Props {
  result: CallResultReport
  /** What has become of the message. */
  tag?: ReactNode
}

/** What came of a call that the assistant had placed. */
export function CallResultCard({ result, tag }: Props) {
  const tr = useTr()
  const view = callResultView(result)
  const { tone, state, callee, number, outcomeDetail, note, failure, retryAfterMinutes } = view
  const facts = factsOf(view, tr)
  const plan = usePlan(view)
  return (
    <section className={styles.card}>
      <CallHead
        glyph={tone === 'ok' ? '📞' : '☎️'}
        tone={tone}
        name={tr(texts.title)}
        facts={[callee, number]}
        state={[tr(state), outcomeDetail].filter(Boolean).join(' · ')}
      >
        {tag}
      </CallHead>
      <div className={styles.notes}>
        {facts && <p className={styles.dim}>{facts}</p>}
        {plan && <p className={styles.dim}>{plan}</p>}
        {retryAfterMinutes !== undefined && (
          <p>
            {tr(texts.retryPlanned)}
            {retryAfterMinutes > 0 &&
              ` · ${formatText(tr, callCardTexts.minutesLater, { m: retryAfterMinutes })}`}
          </p>
        )}
        {note && <p className={styles.warning}>{tr(note)}</p>}
        {failure && <p>{failure}</p>}
      </div>
      <Transcript dialId={result.dialId} view={view} />
    </section>
  )
}

/**
 * Gives an empty string when no part is left, and the card then omits the whole paragraph.
 */
const joined = (parts: readonly (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

function factsOf(view: CallResultView, tr: ReturnType<typeof useTr>) {
  const { principal, durationSec, durationEstimated, chargedCredits, hangupBy } = view
  // Duration and credits are compared with undefined, so that a zero is still shown as a fact.
  return joined([
    principal && formatText(tr, '以{name}的名义', { name: principal }),
    durationSec !== undefined && `${tr('时长')} ${callDurationText(durationSec, tr)}`,
    durationEstimated && tr(texts.durationEstimated),
    chargedCredits !== undefined && formatText(tr, '线路费 {n} 积分', { n: chargedCredits }),
    hangupBy && tr(hangupBy),
  ])
}

/** How the call belongs to others, and to its time. */
function usePlan(view: CallResultView) {
  const tr = useTr()
  const locale = useLocale()
  // Fixed at the first render, so the wording of the planned time doesn't shift when the card is
  // drawn again.
  const [now] = useState(Date.now)
  const { attempt = 1, maxAttempts, scheduledAt, batchId, batchIndex, batchSize } = view
  // With a known maximum even the first try is named, as in 「第 1 次，共 3 次」. Without one, only the
  // second and later tries are worth a word.
  const tries = maxAttempts
    ? formatText(tr, callCardTexts.attemptOf, { n: attempt, m: maxAttempts })
    : attempt > 1 && formatText(tr, callCardTexts.attempt, { n: attempt })
  // The index is shown as it comes, so counting starts at 1; a 0 or a missing size falls back to
  // the text without a place. Whether any of this appears depends on `batchId` below.
  const place =
    batchIndex && batchSize
      ? formatText(tr, callCardTexts.batchPlace, { k: batchIndex, n: batchSize })
      : tr(callCardTexts.batchOne)
  return joined([
    tries,
    scheduledAt !== undefined &&
      `${formatText(tr, callCardTexts.scheduledAt, { time: formatCallTime(scheduledAt, now, locale) })} ${tr(callCardTexts.beijingTime)}`,
    batchId !== undefined && place,
  ])
}

/** What was said, as far as the report has it; the rest lies on the relay. */
function Transcript({ dialId, view }: { dialId: string; view: CallResultView }) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(false)
  const { lines: loaded, isLoading, problem, load } = useWholeRecord(dialId)
  const lines = loaded ?? view.transcript
  // The loaded record replaces the report's lines, so nothing counts as omitted any more.
  const omitted = loaded ? 0 : (view.omittedTurns ?? 0)
  // Either whole turns are missing or a line has lost its end; both are reasons to offer the full
  // record.
  const isPartial = omitted > 0 || lines.some(({ omittedChars }) => omittedChars !== undefined)
  if (!lines.length && !loaded) {
    return (
      <div className={styles.notes}>
        <p className={styles.dim}>{tr(texts.noSpeech)}</p>
      </div>
    )
  }
  // The label tells the length of the conversation, not of the excerpt: 5 lines with 3 omitted
  // turns give 8.
  const count = formatText(tr, '{n} 句', { n: lines.length + omitted })
  return (
    <>
      <div className={styles.foot}>
        <DetailsToggle label={`${tr(texts.transcript)} · ${count}`} isOpen={isOpen} onToggle={setIsOpen} />
      </div>
      {isOpen && (
        <div className={styles.details}>
          <p className={styles.source}>{tr(loaded ? '服务器上的完整记录' : view.transcriptNote)}</p>
          <CallTranscriptLines lines={lines} final />
          {!loaded && isPartial && (
            <div className={styles.rest}>
              {omitted > 0 && <p>{formatText(tr, '还有 {n} 句没放进这条消息', { n: omitted })}</p>}
              <Button size="small" busy={isLoading} onClick={() => void load()}>
                {tr(isLoading ? '正在读取…' : '读取完整记录')}
              </Button>
              {problem && (
                <p role="alert" className={styles.error}>
                  {tr(problem)}
                </p>
              )}
            </div>
          )}
        </div>
      )}
    </>
  )
}

/** The record as the relay has it, once somebody has asked for it. */
function useWholeRecord(dialId: string) {
  const client = useContext(DialClientContext)
  // Each update replaces the whole object, so a new attempt clears the previous problem, and a
  // failure clears the loading mark.
  const [record, setRecord] = useState<{
    lines?: readonly CallLine[]
    isLoading?: boolean
    problem?: string
  }>({})
  const load = async () => {
    if (record.isLoading) return
    setRecord({ isLoading: true })
    // Taken before the request, as the answer may describe any moment from then on. A time taken
    // afterwards could make the record seem newer than it is, and cards such as the question card
    // decide by that age.
    const asOf = Date.now()
    // Without a client the read counts as unavailable, so the user gets a reason instead of an
    // endless wait.
    const answer = (await client?.read(dialId)) ?? { state: 'unavailable' as const }
    // No lines are set here: the report's excerpt stays on screen and the button can be used
    // again.
    if (answer.state !== 'found') return setRecord({ problem: dialIssueText(answer.state) })
    client?.dials.put(answer.value, asOf)
    setRecord({ lines: dialTranscriptLines(answer.value) })
  }
  return { ...record, load }
}
