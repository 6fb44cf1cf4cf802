/*
 * Renders one inbound envelope as a section: a header, then any warnings, the body and the
 * attachments. The envelope's kind steers most of it, from the icon and the wording of the name to
 * the extras in the header. The delegation chip needs a letter with a delegation id, and the
 * receipt a group mark whose caller passed a state. The hop warning depends on the envelope alone,
 * whatever its kind.
 */
import { AttachmentCardStack } from '#agent/render/attachments/AttachmentCardStack.tsx'
import type { ReceiptState } from '#agent/render/contexts.ts'
import { MessageReceipt } from '#agent/render/message/MessageReceipt.tsx'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { Translate } from '#shared/text/translate.ts'
import {
  type InboundEnvelope,
  markHopLimitExceeded,
  usualHopLimit,
} from '#shared/transcript/envelopes/envelopes.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { DelegationStateChip } from '../DelegationState.tsx'
import { MarkBody } from './MarkBody.tsx'
import styles from './marks.module.css'

/**
 * Partial, because a kind may have no entry here; the lookup then gives undefined and the
 * component falls back to 🙋.
 */
const icons: Partial<Record<InboundEnvelope['kind'], string>> = {
  letter: '📮',
  receipt: '📬',
  group: '👥',
  peer: '💬',
  'peer-undelivered': '⚠️',
  'peer-files-missing': '⚠️',
}

interface Props {
  mark: InboundEnvelope
  /** Whether the assistant has read what a group sent. */
  receipt?: ReceiptState
}

/** What colleagues and groups have sent to an assistant in the place of a user's message. */
export function ColleagueMark({ mark, receipt }: Props) {
  const tr = useTr()
  const {
    body,
    count = 1,
    delegationId,
    failure,
    files = [],
    hopMax: max = usualHopLimit,
    kind,
    label,
  } = mark
  // The label is compared before it is translated, so the match doesn't depend on the user's
  // language, and it wins over the icon of the kind.
  const icon = label === '外部调用' ? '🔌' : (icons[kind] ?? '🙋')
  const from = markFromLine(mark, tr)
  return (
    <section className={styles.mark} data-failed={kind === 'peer-undelivered' || undefined}>
      <header className={styles.head}>
        <Glyph char={icon} />
        <h3>
          {tr(label)}
          {count > 1 && ` ×${count}`}
        </h3>
        {from && <bdi className={styles.from}>{from}</bdi>}
        {kind === 'letter' && delegationId && <DelegationStateChip id={delegationId} />}
        {kind === 'group' && receipt && (
          <span className={styles.receipt}>
            <MessageReceipt state={receipt} />
          </span>
        )}
      </header>
      {markHopLimitExceeded(mark) && (
        <p className={styles.warning}>
          {fillPlaceholders(
            tr('超过 {max} 条上限：没有叫醒；和你的下一句话，或 TA 下一条没超限的消息一起读'),
            { max },
          )}
        </p>
      )}
      {kind === 'peer-undelivered' && failure && (
        <p className={styles.warning}>
          {tr(failure === 'expired' ? '3 天内没能送到对方电脑' : '对方电脑拒收')}
        </p>
      )}
      <MarkBody text={body} />
      <AttachmentCardStack entries={files} />
    </section>
  )
}

/** Whom a mark is about. */
function markFromLine({ kind, from, to }: InboundEnvelope, tr: Translate) {
  // A missing or empty name is returned as it is, so the header drops the line instead of showing
  // 来自 with nobody after it.
  const named = (text: string, name: string | undefined) => name && fillPlaceholders(tr(text), { name })
  if (kind === 'peer') return named('来自 {name}', from)
  // These two kinds name the recipient; the remaining ones show the bare sender.
  return kind === 'peer-undelivered' || kind === 'peer-files-missing' ? named('发给 {name}', to) : from
}
