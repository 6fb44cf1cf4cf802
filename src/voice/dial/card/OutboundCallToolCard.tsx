import { useTr } from '#i18n/locale.ts'
import { asOutboundCallDetails } from '#shared/calls/outboundCallDetails.ts'
import { outboundCallStages } from '#shared/calls/outboundCallStages.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { formatText, callCardTexts as texts } from '../dialTexts.ts'
import styles from './callCard.module.css'
import { OutboundCallCard } from './OutboundCallCard.tsx'
import { type CallCardArgs, outboundCallCardModel } from './outboundCallCardModel.ts'

interface Props extends Pick<CallCardArgs, 'input' | 'output' | 'isError'> {
  /** As the computer wrote them. */
  details?: unknown
  /** The result came, apart from the call or with it. */
  result?: boolean
  finished?: boolean
  running?: boolean
  /** The model still writes down what it wants. */
  pending?: boolean
}

/** A tool call by which the assistant phones somebody, or several people at once. */
export function OutboundCallToolCard({ details: told, result, finished, running, pending, ...rest }: Props) {
  const tr = useTr()
  const details = asOutboundCallDetails(told)
  const hasResult = details !== undefined || result === true || finished === true
  const isRunning = running === true || pending === true
  const args = { ...rest, ...(details && { details }), running: isRunning, hasResult }
  if (!hasResult && !isRunning) return <MentionedCall args={args} />

  const { calls = [] } = details ?? {}
  if (calls.length > 1) {
    const title = formatText(tr, texts.batch, { n: calls.length })
    return (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset is for forms
      <div className={styles.batch} role="group" aria-label={title}>
        <p className={styles.batchHead}>
          <Glyph char="📞" />
          {title}
        </p>
        {calls.map((_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the calls keep their places
          <OutboundCallCard key={index} args={args} index={index} />
        ))}
      </div>
    )
  }
  const callees =
    details && !calls.length ? outboundCallStages(details).flatMap(({ brief }) => brief.calleeName ?? []) : []
  return <OutboundCallCard args={args} {...(callees.length > 1 && { who: callees.join('、') })} />
}

/** The call of the tool in a stored conversation; its result is another message. */
function MentionedCall({ args }: { args: CallCardArgs }) {
  const tr = useTr()
  const { callee, number } = outboundCallCardModel(args)
  return (
    <p className={styles.line}>
      <Glyph char="📞" />
      <span>{tr(texts.title)}</span>
      <span>{[callee, number].filter(Boolean).join(' · ')}</span>
    </p>
  )
}
