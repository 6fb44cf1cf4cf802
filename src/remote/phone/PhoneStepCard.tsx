/*
 * Draws one tool call on a phone: a head that says what is attempted, then the outcome, the screen
 * media and the raw output on demand. The props decide between three states: busy, with a result,
 * or only the call. The head comes from describePhoneToolCall and the outcome from
 * phoneToolResult, whose tone also picks the icon and the styling. App labels arrive through a
 * context, and the only state of its own is whether the details are open.
 */
import { type ReactNode, useContext, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { shownOutput } from '#shared/transcript/shownOutput.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { PhoneAppLabelsContext } from './PhoneAppLabelsContext.ts'
import styles from './PhoneStepCard.module.css'
import { describePhoneToolCall } from './steps/describePhoneStep.ts'
import { phoneToolResult } from './steps/phoneToolResult.ts'
import type { PhoneTone } from './steps/wording.ts'

/**
 * The satisfies clause makes the type check fail when a tone has no entry here. The info tone has
 * one on purpose: undefined means that no icon is drawn.
 */
const phoneToneIcons = { ok: 'check', info: undefined, warn: 'warn', fail: 'warn' } as const satisfies Record<
  PhoneTone,
  string | undefined
>

interface Props {
  name: string
  input?: Readonly<Record<string, unknown>>
  /** What the tool wrote. */
  output?: string
  isError?: boolean
  /** As the computer wrote them. */
  details?: unknown
  /** Only the result; its call is drawn elsewhere. */
  resultRow?: boolean
  running?: boolean
  /** The model is still writing the call. */
  pending?: boolean
  /** What the phone's screen looked like. */
  media?: ReactNode
  /** Stands below what the tool wrote. */
  footer?: ReactNode
}

/** Something that the assistant does on a phone, and what came of it. */
export function PhoneStepCard(props: Props) {
  const tr = useTr()
  const labels = useContext(PhoneAppLabelsContext)
  const [isOpen, setIsOpen] = useState(false)
  const { name, input, output = '', isError, details, resultRow, running, pending, media, footer } = props
  const text = output.trim()
  // Details or an error flag don't count as a result while the call is running without output.
  // Once some text arrives, it does count, even though running is still set.
  const hasResult = (resultRow || text || details || isError) && !(running && !text)
  const result = hasResult
    ? phoneToolResult(
        { toolName: name, input, content: text, isError, details },
        { t: tr, ...(labels && { labels }) },
      )
    : undefined
  // A result outranks the running flag: with running set and the output "abc", the result is shown
  // and the spinner is gone.
  const isBusy = (running || pending) && !result
  /** Its result is a card of its own. */
  const isOnlyCall = !result && !isBusy
  // Undefined both without a result and for the info tone, so the places below test it before
  // drawing.
  const icon = result && phoneToneIcons[result.tone]
  return (
    <section
      className={styles.card}
      data-tone={result?.tone}
      data-running={isBusy || undefined}
      data-bare={isOnlyCall || undefined}
    >
      {!resultRow && (
        <p className={styles.head}>
          <Icon name="mobile" size={18} full />
          <span>{pending && !input ? tr('准备中…') : describePhoneToolCall(name, input ?? {}, tr)}</span>
          {isBusy && (
            <span className={styles.busy} role="status">
              <Spinner />
              {tr('运行中')}
            </span>
          )}
        </p>
      )}
      {result && (
        <div className={styles.result} data-tone={result.tone}>
          <span className={styles.mark} aria-hidden="true">
            {resultRow ? '↳' : icon && <Icon name={icon} size={16} />}
          </span>
          {resultRow && icon && <Icon name={icon} size={16} />}
          <span>{result.text}</span>
          {text && (
            <button
              type="button"
              className={styles.more}
              aria-expanded={isOpen}
              onClick={() => setIsOpen(!isOpen)}
            >
              {tr('详情')}
              <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={14} />
            </button>
          )}
        </div>
      )}
      {media && <div className={styles.media}>{media}</div>}
      {isOpen && text && (
        <>
          <pre className={styles.output}>{shownOutput(text, tr)}</pre>
          {footer}
        </>
      )}
    </section>
  )
}
