/*
 * Lets somebody choose a reason, add a note and send both to the relay. Reason and note live in
 * the kept drafts, under an id made from the target, so they survive closing the sheet; only the
 * busy flag and the error belong to the component. Sending reads the draft, posts it, and drops it
 * once the relay accepts. A refusal leaves the draft in place and shows why, so it can be sent
 * again.
 */
import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import { isReportBadRequest } from '#shared/media/contentReports.ts'
import { unitLimitCounter } from '#shared/text/codePoints.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { countNote } from '#ui/kit/countNote.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextArea } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { keptReportsOf, reportId } from './keptReports.ts'
import styles from './ReportSheet.module.css'
import {
  aiReportHint,
  aiReportUnsupportedText,
  type ReportTarget,
  reportNoteMax,
  reportPayload,
  reportReasons,
} from './reports.ts'

interface Props {
  ctl: LateController
  target: ReportTarget
  /** What the report is about, in a line. */
  subject?: string
  onClose: Close
}

/** Reports something to the service's moderators. */
export function ReportSheet({ ctl, target, subject, onClose }: Props) {
  const tr = useTr()
  const kept = keptReportsOf(ctl)
  const id = reportId(target)
  // Without a draft the note is empty and the reason undefined, which keeps the send button
  // disabled.
  const { note, reason } = useStore(kept, ({ drafts }) => drafts.get(id)) ?? { note: '' }
  const count = unitLimitCounter(note, reportNoteMax)
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState('')
  // `busy` changes only with the next render, so two quick clicks could both find it false. The
  // ref changes at once and stops the second request.
  const isSubmitting = useRef(false)

  const submit = async () => {
    if (!reason || isSubmitting.current) return
    isSubmitting.current = true
    setBusy(true)
    setError('')
    const body = reportPayload(target, reason, note)
    const reply = await signedInTo(ctl).ask('POST', '/app/im/reports', { body })
    isSubmitting.current = false
    if (!reply) return
    setBusy(false)
    if (reply.ok) {
      // Dropped only after success. Opening the sheet for the same target again then starts empty,
      // whereas after a failure it finds the old reason and note.
      kept.drop(id)
      onClose()
      showToast(tr('已收到举报，我们会尽快处理'))
      return
    }
    // A report of any other kind, or another failure, shows the relay's own words, or a general
    // text if it gave none. A reply without a status counts as 0.
    const isTooOld = target.kind === 'ai' && isReportBadRequest(reply.status ?? 0, reply.code)
    setError(isTooOld ? tr(aiReportUnsupportedText) : reply.error || tr('操作失败'))
  }

  return (
    <Sheet
      title={tr('举报')}
      close={onClose}
      mayClose={() => !busy}
      actions={
        <Button size="tall" kind="primary" disabled={!reason || count.over} busy={busy} onClick={submit}>
          {tr(busy ? '提交中…' : '提交')}
        </Button>
      }
    >
      {subject && <p className={styles.subject}>{subject}</p>}
      {target.kind === 'ai' && <p className={styles.hint}>{tr(aiReportHint)}</p>}
      <div role="radiogroup" aria-label={tr('举报')} className={styles.reasons}>
        {reportReasons.map(({ id: option, label }) => (
          <label key={option} className={styles.reason}>
            <input
              type="radio"
              name="reason"
              checked={reason === option}
              disabled={busy}
              onChange={() => {
                // A draft is replaced as a whole, so the note has to be passed along with the new
                // reason; the text field does the same with the reason.
                kept.keep(id, { note, reason: option })
                setError('')
              }}
            />
            <span>{tr(label)}</span>
            {reason === option && <Icon name="check" size={18} />}
          </label>
        ))}
      </div>
      <TextArea
        label={tr('补充说明(选填)')}
        labelHidden
        placeholder={tr('补充说明(选填)')}
        rows={3}
        readOnly={busy}
        value={note}
        {...countNote(count)}
        onChange={(text) => kept.keep(id, { reason, note: text })}
      />
      {error && <Notice tone="danger">{error}</Notice>}
    </Sheet>
  )
}
