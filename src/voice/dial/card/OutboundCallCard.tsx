/*
 * Shows one call of a tool and lets the user hang up, cancel, add words or answer a question. The
 * stored tool details are turned into a view model first, which says which dial to follow; the
 * live record from that subscription then feeds a second pass of the same model, and everything
 * drawn comes from that second view. Requests go through the dial client from context, and their
 * phases decide which buttons and messages remain. Because the stored details can be old, several
 * parts appear only once a live record has arrived.
 */
import { useContext, useEffect, useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { formatCallTime } from '#shared/calls/callTimes.ts'
import { meetingClockText } from '#shared/text/clockText.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useNow } from '#ui/useNow.ts'
import { CallReplyInput } from '../CallReplyInput.tsx'
import { DialClientContext, hasRetryAhead } from '../DialClient.ts'
import { callResultTexts, formatText, callCardTexts as texts } from '../dialTexts.ts'
import { OutboundCallSummary } from '../OutboundCallSummary.tsx'
import { useDialSnapshot } from '../useDialSnapshot.ts'
import { CallFoot } from './CallFoot.tsx'
import { CallHead } from './CallHead.tsx'
import { CallTranscriptWindow } from './CallTranscript.tsx'
import styles from './callCard.module.css'
import { type CallCardArgs, type DirectDialNote, outboundCallCardModel } from './outboundCallCardModel.ts'
import { QuestionBox } from './QuestionBox.tsx'
import { useCallClock } from './useCallClock.ts'
import { useCallRequest } from './useCallRequest.ts'

const minuteMs = 60_000

interface Props {
  args: CallCardArgs
  /** Which of the calls that were placed together. */
  index?: number
  /** Stands in the place of the callee's name. */
  who?: string
}

/** One telephone call of the assistant, followed as long as it goes on. */
export function OutboundCallCard({ args, index = 0, who }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const card = useRef<HTMLElement>(null)
  const client = useContext(DialClientContext)
  // Read without the live record first, because the subscription below needs the dialId before
  // there can be a live record to merge.
  const noted = outboundCallCardModel({ ...args, index })
  const { dialId } = noted
  // The comparison with false is strict: a model that leaves final undefined does not count as
  // under way.
  const wasUnderWay = dialId !== undefined && noted.final === false
  // A finished call is still followed when a retry is ahead, since that retry can be called off or
  // come due while the card is shown.
  const { dial: live, issue } = useDialSnapshot(dialId, wasUnderWay || hasRetryAhead(noted), card)
  // For a call that was already over in the stored details, a failed read is dropped, so the card
  // keeps its stored look instead of reporting a problem.
  const liveIssue = wasUnderWay ? issue : undefined
  const view = outboundCallCardModel({ ...args, index, live, liveIssue })

  // What the conversation holds is as old as the tool call; only the relay knows whether the call still went on.
  const [wasLive, setWasLive] = useState<boolean>()
  // Set during render and guarded by undefined, so it is decided once, by the first live record.
  // If that record is still open, wasLive stays true after the call ends and the transcript does
  // not vanish under the reader. If it is already final, wasLive becomes false and the window
  // stays away.
  if (wasLive === undefined && wasUnderWay && live) setWasLive(!view.final)
  const isGone = liveIssue === 'missing'
  // A live record may still be held after the dial went missing, so both conditions are needed
  // before the running clock is shown.
  const isSure = live !== undefined && !isGone

  const { tone, state, note, final = false, canCancel, canSay, scheduledAt, retryPlan, nextRetry } = view
  const { attempt = 1, clock, direct, pendingQuestion: question } = view
  // A start time alone is not enough: once the call can no longer be cancelled it is not drawn as
  // planned, even if scheduledAt is still set.
  const isPlanned = scheduledAt !== undefined && canCancel === true
  const hasWindow = wasLive === true && !isGone && !isPlanned
  const hasSummary = direct !== undefined && wasLive === true
  // Decides between two places for the note: warnings and errors stay in the body, while other
  // notes of a call with a dialId go to the foot. Both places test this flag, so the note appears
  // once.
  const isNoteAside = dialId !== undefined && tone !== 'error' && tone !== 'warn'

  // Ticking is asked for only when something on the card counts time: the length of the call or
  // the time left for an answer.
  const now = useCallClock(isSure && (clock !== undefined || question?.expiresAt !== undefined))
  const minute = useNow(minuteMs, nextRetry !== undefined)
  // Uses || so that a time of 0 counts as unknown, like a missing retry. Both become infinity,
  // which is never due, so the effect below does not expire the dial.
  const dueAt = nextRetry?.scheduledAt || Number.POSITIVE_INFINITY
  // By a clock that is fast it would be over before it begins, and nobody could call it off.
  const isRetryAhead = final && nextRetry && hasRetryAhead(view) && (isSure || dueAt > minute)
  // Once the retry's time has come the stored record is out of date, so the client is told to
  // expire it. With a dueAt of 12:00:00 this happens at the first value of minute at or after that
  // time.
  useEffect(() => {
    if (dialId && dueAt <= minute) client?.dials.expire(dialId)
  }, [client, dialId, dueAt, minute])

  // The non-null assertions here and in the next line hold because the buttons that ask are drawn
  // only when canAct is true, which requires both the client and the dialId.
  const hangup = useCallRequest(() => client!.hangup(dialId!))
  const cancel = useCallRequest(() => client!.cancel(dialId!))
  const canAct = client !== undefined && dialId !== undefined && !isGone
  // After a request was accepted or the call turned out to be over, the button goes away even if
  // the record still allows hanging up. This keeps a second request from being sent while the
  // record lags behind.
  const canHangup = canAct && view.canHangup && hangup.phase !== 'asked' && hangup.phase !== 'ended'

  // A planned call wins over the other two icons. A final call keeps the plain one only when its
  // tone is ok.
  const glyph = isPlanned ? '🗓' : final && tone !== 'ok' ? '☎️' : '📞'
  // The number is listed only beside a callee's name, because without one it already serves as the
  // heading. With a retry plan the total includes the first call: times 2 on the first attempt
  // gives n = 1 and m = 3. Without a plan, a first attempt is not mentioned.
  const facts = [
    !who && view.callee ? view.number : undefined,
    view.onBehalfOf && formatText(tr, '以{name}的名义', { name: view.onBehalfOf }),
    retryPlan
      ? formatText(tr, texts.attemptOf, { n: attempt, m: 1 + retryPlan.times })
      : attempt > 1
        ? formatText(tr, texts.attempt, { n: attempt })
        : undefined,
  ]
  return (
    <section ref={card} className={styles.card}>
      <CallHead
        glyph={glyph}
        tone={tone}
        name={who || view.callee || view.number || tr(texts.title)}
        facts={facts}
        state={state}
        isAlive={tone === 'running' && (isSure || !liveIssue)}
        clock={clock && isSure ? meetingClockText(now - clock.since) : undefined}
      >
        {canHangup ? (
          <Button
            key="hangup"
            ref={ignoreEarlyTaps}
            kind="danger"
            size="small"
            busy={hangup.phase === 'pending'}
            onClick={() => void hangup.ask()}
          >
            {tr(hangup.phase === 'pending' ? texts.hangingUp : texts.hangup)}
          </Button>
        ) : (
          canAct &&
          canCancel && (
            <Button
              key="cancel"
              ref={ignoreEarlyTaps}
              size="small"
              busy={cancel.phase === 'pending'}
              onClick={() => void cancel.ask()}
            >
              {tr(cancel.phase === 'pending' ? texts.cancelling : texts.cancel)}
            </Button>
          )
        )}
      </CallHead>
      <div className={styles.notes}>
        {direct && <Consent {...direct} />}
        {isPlanned && (
          <p>
            <b className={styles.time}>
              {formatText(tr, texts.scheduledFor, { time: formatCallTime(scheduledAt, now, locale) })}
            </b>{' '}
            <span className={styles.dim}>{tr(texts.beijingTime)}</span>
          </p>
        )}
        {retryPlan && !final && (
          <p className={styles.dim}>
            {formatText(tr, texts.retryPlan, { m: Math.round(retryPlan.afterSec / 60), n: retryPlan.times })}
          </p>
        )}
        {isRetryAhead && (
          <p className={styles.dim}>
            {tr(callResultTexts.retryPlanned)}
            {nextRetry.scheduledAt > 0 && (
              <span className={styles.time}>
                {' · '}
                {formatText(tr, texts.nextRetry, {
                  time: formatCallTime(nextRetry.scheduledAt, now, locale),
                })}{' '}
                {tr(texts.beijingTime)}
              </span>
            )}
            {canAct && (
              <button
                type="button"
                ref={ignoreEarlyTaps}
                className={styles.link}
                data-once
                disabled={cancel.phase === 'pending'}
                onClick={() => void cancel.ask()}
              >
                {tr(cancel.phase === 'pending' ? texts.cancelling : texts.cancelRetry)}
              </button>
            )}
          </p>
        )}
        {note && !isNoteAside && <p>{tr(note)}</p>}
        {hangup.phase === 'asked' && !final && <p className={styles.dim}>{tr(texts.hangupRequested)}</p>}
        {hangup.message && (view.canHangup || hangup.phase === 'ended') && (
          <p role="alert" className={styles.error}>
            {hangup.message}
          </p>
        )}
        {cancel.message && (!final || (nextRetry && nextRetry.status !== 'cancelled')) && (
          <p role="alert" className={styles.error}>
            {cancel.message}
          </p>
        )}
        {view.progress.map((line, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same line may come twice
          <p key={at} className={styles.dim}>
            {line}
          </p>
        ))}
      </div>
      {direct && hasSummary && <OutboundCallSummary view={direct.summary} only={direct.call} direct />}
      {hasWindow && <CallTranscriptWindow lines={view.transcript} final={final} />}
      {canAct && canSay && (
        <div>
          <CallReplyInput
            draft={`say ${dialId}`}
            placeholder={texts.sayPlaceholder}
            label={texts.say}
            action={texts.send}
            busyLabel={texts.sending}
            onSubmit={(text) => client.say(dialId, text)}
          />
          <p className={styles.hint}>{tr(texts.sayHint)}</p>
        </div>
      )}
      {canAct && question && <QuestionBox client={client} dialId={dialId} question={question} now={now} />}
      <CallFoot
        view={view}
        hasWindow={hasWindow}
        hasSummary={hasSummary}
        note={isNoteAside ? note : undefined}
      />
    </section>
  )
}

function Consent({ label, quote }: DirectDialNote) {
  const tr = useTr()
  return (
    <p>
      ✓ {tr(label)}
      {quote && (
        <span className={styles.dim}>
          {' '}
          {tr(texts.consentSaid)}「{quote}」
        </span>
      )}
    </p>
  )
}
