/*
 * Lets a user change the title and text of an existing report in a sheet. What is typed goes into
 * the kept drafts under draftKey and comes back from there, so the fields hold no state of their
 * own. Saving goes through the opened report; when that answers without trouble, the draft is
 * dropped, the sheet closes and the caller is told.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { beginEdit, isOutdated, overNewer } from '../papers/edited.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { NewerPaper } from '../papers/NewerPaper.tsx'
import { PaperFields } from '../papers/PaperFields.tsx'
import { PaperSheet } from '../papers/PaperSheet.tsx'
import type { Trouble } from '../papers/sendOnce.ts'
import { useDropDraft } from '../papers/useDropDraft.ts'
import type { OpenReport } from './OpenReport.ts'
import { bodyLimit, isWritten, titleLimit } from './reportDraft.ts'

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
  // With nothing kept yet, the fields start from the report as it is now; the first change is what
  // puts a draft into the store.
  const draft = useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? beginEdit(report)
  const dropDraft = useDropDraft(kept)
  const [trouble, setTrouble] = useState<Trouble>()
  const isAllowed = report.canManage && !error
  const isOld = isOutdated(draft, report)
  // An outdated draft can't be sent, so a newer text by somebody else isn't overwritten from here.
  const canSave = isAllowed && !isOld && isWritten(draft, true)
  const save = async () => {
    if (!canSave || isWriting) return
    const outcome = await opened.edit(draft)
    setTrouble(outcome)
    // No outcome means success. Trouble with an empty text also stops here: the sheet and draft
    // stay, but no notice appears.
    if (outcome) return
    kept.drop(draftKey, { title: draft.title, body: draft.body })
    close()
    onSaved()
  }
  // A draft that is outdated or whose sending is unconfirmed closes without the question;
  // otherwise dropDraft decides. Nothing closes while a write runs.
  const mayClose = () => {
    if (isWriting) return false
    // Opened again, it goes on from what the others have written.
    if (isOld) kept.keep(draftKey, overNewer(draft, report))
    return isOld || trouble?.isUnconfirmed || dropDraft(draftKey, tr('放弃未保存的汇报内容？'), report)
  }
  return (
    <PaperSheet
      title={tr('编辑汇报')}
      close={close}
      mayClose={mayClose}
      action={tr(isWriting ? '处理中…' : '保存')}
      busy={isWriting}
      canSend={canSave}
      onSend={save}
      note={tr('企业成员可见；接收人仅用于通知。')}
    >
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
      {isAllowed && isOld && !isWriting && (
        <NewerPaper text={tr('汇报已被更新，请保留草稿后重新打开编辑。')} paper={report} />
      )}
      {!isAllowed && <Notice tone="danger">{tr('汇报权限已变化，请返回后刷新。')}</Notice>}
    </PaperSheet>
  )
}
