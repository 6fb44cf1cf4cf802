/*
 * Renders one line about a tool call that acted on a telephone call: an icon, a label, the words
 * passed on and how it went. The stored details come first when they are of the expected kind;
 * otherwise the tool's name and its raw input fill the gaps. A cancellation also tells the shared
 * dial client to expire that call's record, which affects other cards that follow it.
 */
import { useContext, useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { DialClientContext } from '../DialClient.ts'
import { callCardTexts as texts } from '../dialTexts.ts'
import styles from './callCard.module.css'

const actions = {
  say: { glyph: '💬', label: texts.actionSay },
  answer: { glyph: '❓', label: texts.actionAnswer },
  cancel: { glyph: '📵', label: texts.actionCancel },
}
type Action = keyof typeof actions

interface Props {
  /** Of the tool. */
  name: string
  input?: Record<string, unknown>
  /** As the computer wrote them. */
  details?: unknown
  isError?: boolean
  result?: boolean
  running?: boolean
}

/**
 * Tests own keys, so an inherited name such as "toString" is not taken for an action.
 */
const isAction = (value: unknown): value is Action =>
  typeof value === 'string' && Object.hasOwn(actions, value)
/**
 * Takes the first string, even an empty one, so an empty text in the details hides whatever the
 * input holds.
 */
const wordsOf = (...values: unknown[]) => values.find((value) => typeof value === 'string')?.trim()

/** What the assistant did about a call that goes on or is planned: it passed something on, or called it off. */
export function OutboundCallActionRow({ name, input = {}, details, isError, result, running }: Props) {
  const tr = useTr()
  const told = isRecord(details) && details.kind === 'outbound-call-action' ? details : undefined
  const named = name.replace('outbound_call_', '')
  // For example, "outbound_call_cancel" becomes "cancel". A name that is no key of the table falls
  // back to "say".
  const action = [told?.action, named].find(isAction) ?? 'say'
  const text = wordsOf(told?.text, input.text, input.answer)
  const client = useContext(DialClientContext)
  const calledOff = action === 'cancel' ? filledText(told?.dialId) : undefined
  // The card of that call may still announce another try.
  useEffect(() => {
    if (calledOff) client?.dials.expire(calledOff)
  }, [client, calledOff])
  // Readable details count as done even while running is still true, so the outcome replaces the
  // progress text.
  const isDone = told !== undefined || result === true
  const isBusy = !isDone && running === true
  const isFine = told ? told.ok === true : isDone && !isError
  const outcome = told ? wordsOf(told.message) : isError ? texts.actionFailed : texts.noResult
  const progress = action === 'cancel' ? texts.cancelling : texts.sending
  const state = isBusy ? progress : isDone && outcome
  const { glyph, label } = actions[action]
  return (
    <p className={styles.line}>
      <Glyph char={glyph} />
      <span>{tr(label)}</span>
      {text && <span>「{text}」</span>}
      {state && (
        <span role="status" data-tone={isBusy ? 'running' : isFine ? 'ok' : 'error'}>
          {tr(state)}
        </span>
      )}
    </p>
  )
}
