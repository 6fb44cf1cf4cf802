import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { PaperFields } from '../papers/PaperFields.tsx'
import type { Trouble } from '../papers/sendOnce.ts'
import { useDropDraft } from '../papers/useDropDraft.ts'
import type { OpenReport } from './OpenReport.ts'
import styles from './ReportEditor.module.css'
import { beginDraft, bodyLimit, isWritten, titleLimit } from './reportDraft.ts'

interface Props {
  opened: OpenReport
  kept: KeptDrafts<PaperDraft>
  draftKey: string
  close: Close
  onSaved: () => void
}

/** Changes title and text of a report. */
export function EditReport({ opened, kept, draftKey, close, onSaved }: Props) {
  const tr = useTr()
  const { error, isWriting, report } = useStore(opened)
  const [first] = useState(() => beginDraft({ title: report.title, body: report.body }))
  const draft = useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? first
  const dropDraft = useDropDraft(kept)
  const [trouble, setTrouble] = useState<Trouble>()
  const isAllowed = report.canManage && !error
  const canSave = isAllowed && isWritten(draft, true)
  const save = async () => {
    if (!canSave || isWriting) return
    const outcome = await opened.edit(draft)
    setTrouble(outcome)
    if (outcome) return
    kept.drop(draftKey)
    close()
    onSaved()
  }
  return (
    <Sheet
      title={tr('编辑汇报')}
      tall
      close={close}
      mayClose={() =>
        !isWriting && (trouble?.isUnconfirmed || dropDraft(draftKey, tr('放弃未保存的汇报内容？')))
      }
      actions={
        <Button
          kind="primary"
          size="tall"
          busy={isWriting}
          disabled={!canSave && !isWriting}
          onClick={() => void save()}
        >
          {tr(isWriting ? '处理中…' : '保存')}
        </Button>
      }
    >
      <div className={styles.form}>
        <PaperFields
          draft={draft}
          titleLimit={titleLimit}
          bodyLimit={bodyLimit}
          titlePlaceholder={tr('汇报标题')}
          readOnly={isWriting}
          onChange={(changes) => kept.keep(draftKey, { ...draft, ...changes })}
          onSend={() => void save()}
        />
        {trouble?.text && <Notice tone="danger">{trouble.text}</Notice>}
        {!isAllowed && <Notice tone="danger">{tr('汇报权限已变化，请返回后刷新。')}</Notice>}
        <p className={styles.note}>{tr('企业成员可见；接收人仅用于通知。')}</p>
      </div>
    </Sheet>
  )
}
