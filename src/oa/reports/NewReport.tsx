/*
 * Shows the sheet for writing a new report: its kind, title, text and the people to notify. The
 * draft lives in the kept drafts under draftKey, while the recipients come from the desk and are
 * shared with the sheet that chooses them. Sending checks the recipients, hands the draft to the
 * desk and finishes only if no trouble comes back. A second way to finish runs through useArrival,
 * which watches the listed rows.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import type { Translate } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { PaperFields } from '../papers/PaperFields.tsx'
import { PaperSheet } from '../papers/PaperSheet.tsx'
import type { Trouble } from '../papers/sendOnce.ts'
import { useArrival } from '../papers/useArrival.ts'
import { useDropDraft } from '../papers/useDropDraft.ts'
import { namesApart } from '../people/memberRules.ts'
import { RecipientsSheet, RecipientTroubles } from './RecipientsSheet.tsx'
import type { ReportDesk } from './ReportDesk.ts'
import styles from './ReportEditor.module.css'
import { reportKindLabel, reportKinds } from './report.ts'
import { beginDraft, bodyLimit, isWritten, titleLimit } from './reportDraft.ts'
import { useRecipients } from './useRecipients.ts'

interface Props {
  organisation: Organisation
  desk: ReportDesk
  kept: KeptDrafts<PaperDraft>
  draftKey: string
  /** What is listed; empty for all kinds. */
  kind: string
  close: Close
  onSent: () => void
}

/**
 * Lines of the placeholder by report kind. A kind without an entry gets no placeholder.
 */
const hints: Record<string, readonly string[]> = {
  daily: ['今天完成了…', '明天计划…'],
  weekly: ['本周进展…', '下周计划…', '需要协助…'],
  free: ['写下进展、成果或需要协助的事项…'],
}

/**
 * Each line is translated by itself and then joined, so the translations are looked up per line
 * rather than for the whole block.
 */
const hintFor = (kind: string, tr: Translate) => hints[kind]?.map((line) => tr(line)).join('\n')

export function NewReport({ organisation, desk, kept, draftKey, kind: listed, close, onSent }: Props) {
  const tr = useTr()
  // Made once per mount, so later changes of the listed kind don't alter a draft in progress.
  // Listing all kinds gives '', which begins a daily report.
  const [first] = useState(() => beginDraft({ title: '', body: '' }, listed || 'daily'))
  const draft = useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? first
  const recipients = useRecipients(organisation, desk.recipients)
  const choosing = useOver()
  const dropDraft = useDropDraft(kept)
  const [busy, setBusy] = useState(false)
  const [trouble, setTrouble] = useState<Trouble>()
  const { candidates, chosen, isReady } = recipients
  const canSend = isReady && isWritten(draft)
  const kind = draft.kind ?? 'daily'
  // Reads the store again at the time of the call, since submit calls this later with what was
  // lost, when the draft of that render may be old. Merging into the stored draft keeps changes
  // made in between.
  const keep = (changes: Partial<PaperDraft>) =>
    kept.keep(draftKey, { ...(kept.get(draftKey) ?? draft), ...changes })

  const send = async () => {
    if (busy || !canSend) return
    // The saved choice can name somebody who is no longer a candidate. With chosen ['a', 'b'] and
    // only 'a' among the candidates, nothing is sent and the user is asked to choose again.
    if (!chosen.every((name) => candidates.some(({ username }) => username === name)))
      return setTrouble({ text: tr('接收人已变化，请重新选择。') })
    setBusy(true)
    const outcome = await desk.submit(draft, chosen, (lost) => keep({ lost }))
    setBusy(false)
    setTrouble(outcome)
    // Trouble leaves the sheet open with its draft, so that the user can try again.
    if (!outcome) finish()
  }
  // Drops the draft before closing, so that the sheet begins empty the next time.
  const finish = () => {
    kept.drop(draftKey, { title: draft.title, body: draft.body })
    close()
    onSent()
  }
  const rows = useStore(desk.list, (list) => list.rows)
  // The callback closes the sheet only if trouble is being shown, as the user is then still
  // looking at a failed attempt. Without trouble just the kept draft goes and the sheet stays
  // open.
  useArrival({ draft: { ...draft, to: chosen }, isSending: busy, rows, me: organisation.signIn.me }, () =>
    // Whoever comes back later wants to write another one.
    trouble ? finish() : kept.drop(draftKey),
  )
  const nameOf = namesApart(candidates)
  // A chosen user missing from the candidates is shown by user name, so the row still tells who is
  // selected.
  const names = chosen.map((name) => {
    const known = candidates.find(({ username }) => username === name)
    return known ? nameOf(known) : name
  })
  return (
    <PaperSheet
      title={tr('写汇报')}
      close={close}
      mayClose={() => !busy && (trouble?.isUnconfirmed || dropDraft(draftKey, tr('放弃未保存的汇报内容？')))}
      action={tr(busy ? '处理中…' : '提交')}
      busy={busy}
      canSend={canSend}
      onSend={send}
      note={tr('企业成员可见；接收人仅用于通知。')}
    >
      <div className={styles.kinds}>
        {reportKinds.map((option) => (
          <Chip
            key={option}
            aria-current={option === kind || undefined}
            disabled={busy}
            onClick={() => keep({ kind: option })}
          >
            {reportKindLabel(option, tr)}
          </Chip>
        ))}
      </div>
      <PaperFields
        draft={draft}
        titleLimit={titleLimit}
        bodyLimit={bodyLimit}
        titlePlaceholder={tr('留空自动生成标题')}
        bodyPlaceholder={hintFor(kind, tr)}
        readOnly={busy}
        onChange={keep}
        onSend={() => void send()}
      />
      <button
        type="button"
        className={styles.recipients}
        aria-haspopup="dialog"
        disabled={busy}
        onClick={() => choosing.open(true)}
      >
        <span>{tr('提交给')}</span>
        <span className={styles.names}>{names.join('、') || tr('未指定接收人')}</span>
        <Icon name="chevronRight" size={16} />
      </button>
      <RecipientTroubles recipients={recipients} />
      {trouble?.text && <Notice tone="danger">{trouble.text}</Notice>}
      <Opened over={choosing}>
        {(_, close) => <RecipientsSheet recipients={recipients} close={close} />}
      </Opened>
    </PaperSheet>
  )
}
