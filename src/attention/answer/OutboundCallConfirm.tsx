/*
 * Asks whether planned phone calls may be placed, and lets the user agree, refuse or ask for a
 * change. useProposal first turns a plan whose time has passed into a call at once, and everything
 * below works with that result. The summary carries a marker at its end, and the button for
 * calling stays locked until that has been seen. CallChoices sends the answers and keeps a
 * half-written change in answerDrafts under the question's id, until onAnswer reports that an
 * answer has arrived. The same summary and choices are put either into the page or into a sheet.
 */
import { useId, useRef, useState } from 'react'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useLocale, useTr } from '#i18n/locale.ts'
import { ensureAiConsent } from '#shared/account/aiConsent.ts'
import { formatCallTime } from '#shared/calls/callTimes.ts'
import type { OutboundCallProposal } from '#shared/calls/proposal.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useSeenOnce } from '#ui/scroll/useSeenOnce.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { outboundCallSummaryOf } from '#voice/dial/callSummary.ts'
import { formatText } from '#voice/dial/dialTexts.ts'
import { OutboundCallSummary } from '#voice/dial/OutboundCallSummary.tsx'
import { answerDrafts } from './answerDrafts.ts'
import type { QuestionAnswer } from './asks.ts'
import { MoreBelow } from './MoreBelow.tsx'
import own from './OutboundCallConfirm.module.css'
import styles from './request.module.css'

interface Props {
  questionId: string
  confirm: OutboundCallProposal
  /** Why the last answer didn't arrive. */
  error?: string
  busy?: boolean
  /** True once the answer has arrived: until then the wished change is kept. */
  onAnswer: (answer: QuestionAnswer) => Promise<boolean>
  /** With it the question comes as a sheet, which can be put aside. */
  onMinimize?: Close
}

/**
 * The number goes into the plural sentence only: two calls are asked about as 2, a single one
 * without a number.
 */
export const outboundCallConfirmTitle = ({ calls }: OutboundCallProposal, tr: (chinese: string) => string) =>
  formatText(tr, calls.length > 1 ? '要替你同时打这 {n} 通电话吗？' : '要替你打这通电话吗？', {
    n: calls.length,
  })

/** Whoever agrees to a planned call after its time has it placed at once: from then on it is proposed as such. */
function useProposal(planned: OutboundCallProposal) {
  // The copy without scheduledAt is what makes the rest treat the call as one to be placed now.
  const { scheduledAt, ...atOnce } = planned
  const now = useNow(1000, scheduledAt !== undefined)
  // The exact moment counts as missed already. One millisecond earlier the plan still stands; from
  // then on the copy is used, and the old time lives on only as missedAt, for the warning.
  return scheduledAt !== undefined && now >= scheduledAt
    ? { confirm: atOnce, missedAt: scheduledAt }
    : { confirm: planned }
}

/** The assistant wants to phone somebody. Only who has seen whom, why and with which words may agree. */
export function OutboundCallConfirm({ confirm: planned, onMinimize, ...answering }: Props) {
  const tr = useTr()
  const { confirm, missedAt } = useProposal(planned)
  const id = useId()
  // Handed to the summary as its child. Once it has been in sight, isRead releases the button and
  // MoreBelow goes away.
  const end = useRef<HTMLDivElement>(null)
  const isRead = useSeenOnce(end)
  const title = outboundCallConfirmTitle(confirm, tr)
  const note = confirm.calls.length > 1 ? tr('每通各打各的，结果分别回来') : undefined
  const summary = (
    <>
      <OutboundCallSummary view={outboundCallSummaryOf(confirm)}>
        <div ref={end} className={styles.end} />
      </OutboundCallSummary>
      {!isRead && <MoreBelow />}
    </>
  )
  // Built once for both forms: below the content in the page, or as the foot of the sheet.
  const choices = <CallChoices {...answering} confirm={confirm} missedAt={missedAt} isRead={isRead} />
  // Without a way to put it aside the question stands in the page and brings its own heading;
  // otherwise the sheet gets title, note and a minimise button.
  if (!onMinimize) {
    return (
      <section ref={ignoreEarlyTaps} className={`${styles.request} ${own.inline}`} aria-labelledby={id}>
        <div className={styles.content}>
          <h2 id={id} className={styles.title}>
            <span className={own.icon}>
              <Icon name="phone" size={20} full />
            </span>
            {title}
          </h2>
          {note && <p className={own.many}>{note}</p>}
          {summary}
        </div>
        {choices}
      </section>
    )
  }
  return (
    <Sheet
      unasked
      wrapsTitle
      title={title}
      subtitle={note}
      ignoresTapBeside
      close={onMinimize}
      controls={<IconButton icon="minus" size={18} label={tr('最小化，先看聊天')} onClick={onMinimize} />}
      foot={choices}
    >
      {summary}
    </Sheet>
  )
}

interface ChoicesProps extends Omit<Props, 'onMinimize'> {
  /** When it should have been placed. */
  missedAt: number | undefined
  /**
   * Holds back only the button that agrees. Refusing and asking for a change are possible without
   * having read to the end.
   */
  isRead: boolean
}

function CallChoices({ questionId, confirm, missedAt, error, busy, isRead, onAnswer }: ChoicesProps) {
  const tr = useTr()
  const locale = useLocale()
  const today = useToday()
  const typed = useStore(answerDrafts, ({ drafts }) => drafts.get(questionId)?.typed) ?? ''
  // A change that was begun earlier opens the text field straight away. Going back closes the
  // field but leaves the text in the draft.
  const [isChanging, setIsChanging] = useState(typed !== '')
  const { calls, scheduledAt } = confirm
  const change = typed.trim()
  const answer = async (answer: QuestionAnswer) => {
    // On false the draft stays, so the wish needn't be typed again. Any answer that arrives drops
    // it, a refusal or an agreement too.
    if (await onAnswer(answer)) answerDrafts.drop(questionId)
  }
  const call = async () => {
    // The consent comes before the look at the clock, because asking for it may take until after
    // the planned time.
    if (!(await ensureAiConsent())) return
    // A phone that has just woken up still shows what held before.
    if (!scheduledAt || Date.now() < scheduledAt) await answer({ selected: ['call'] })
  }
  const sendChange = async () => {
    // Goes out as free text with nothing selected, so it neither agrees nor refuses. Without the
    // consent nothing is sent and the text stays.
    if (await ensureAiConsent()) await answer({ selected: [], freeText: change })
  }
  // This text is the button's key as well, so the wording for a planned call must differ from the
  // two for calls at once. When the time passes, the key changes and a new button is mounted, with
  // ignoreEarlyTaps attached afresh.
  const callText = scheduledAt ? '确认，到点拨打' : calls.length > 1 ? '拨打这 {n} 通' : '拨打'
  return (
    <div ref={keepFree}>
      {error && (
        <p role="alert" className={styles.error}>
          {tr(error)}
        </p>
      )}
      {missedAt !== undefined && (
        <Notice tone="warning">
          {formatText(tr, '原定 {time}（北京时间）拨打，时间已过', {
            time: formatCallTime(missedAt, today, locale),
          })}
        </Notice>
      )}
      {isChanging ? (
        <div className={own.change}>
          <TextArea
            autoFocus
            rows={3}
            label={tr('想怎么改？助理改好后会再给你确认')}
            placeholder={tr('例如：改成七点半到；别提预算')}
            value={typed}
            readOnly={busy}
            onChange={(typed) => answerDrafts.keep(questionId, { selected: [], typed })}
          />
          <div className={own.choices}>
            <Button size="tall" onMouseDown={preventButtonFocusSteal} onClick={() => setIsChanging(false)}>
              {tr('返回')}
            </Button>
            <Button
              size="tall"
              kind="primary"
              disabled={busy || !change}
              onMouseDown={preventButtonFocusSteal}
              onClick={() => void sendChange()}
            >
              {tr('发给助理')}
            </Button>
          </div>
        </div>
      ) : (
        <div className={own.choices}>
          <Button size="tall" disabled={busy} onClick={() => void answer({ selected: ['cancel'] })}>
            {tr('不打')}
          </Button>
          <Button size="tall" disabled={busy} onClick={() => setIsChanging(true)}>
            {tr('修改')}
          </Button>
          <Button
            // Another button: a tap that was meant for the planned call places none at once.
            key={callText}
            ref={ignoreEarlyTaps}
            size="tall"
            kind="primary"
            icon="phone"
            disabled={busy || !isRead}
            onClick={() => void call()}
          >
            {formatText(tr, callText, { n: calls.length })}
          </Button>
        </div>
      )}
    </div>
  )
}
