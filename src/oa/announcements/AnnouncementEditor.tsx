import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import { PaperFields } from '../papers/PaperFields.tsx'
import { type Trouble, trimmed, type Written } from '../papers/sendOnce.ts'
import { type AnnouncementBoard, announcementProblem, bodyLimit, titleLimit } from './AnnouncementBoard.ts'
import styles from './AnnouncementEditor.module.css'
import type { OaAnnouncement } from './announcement.ts'

interface Props {
  board: AnnouncementBoard
  kept: KeptDrafts<PaperDraft>
  draftKey: string
  /** The announcement that is changed, with its newest row as long as the list has it; else a new one is written. */
  edited: { id: string; row: OaAnnouncement | undefined } | undefined
  mayChange: boolean
  isLoading: boolean
  /** What is written stays if nobody knows whether it has arrived. */
  leave: (isUnconfirmed?: boolean) => void
  onSaved: () => void
}

function begin(row: OaAnnouncement | undefined): PaperDraft {
  const original = { title: row?.title ?? '', body: row?.body ?? '' }
  return { ...original, original, updatedAt: row?.updatedAt }
}

const isSame = (one: Written, other: Written) => one.title === other.title && one.body === other.body

/** Somebody else has changed it since the editor was opened; what an earlier try has saved is no such change. */
const isOutdated = (draft: PaperDraft, row: OaAnnouncement) =>
  !isSame(row, trimmed(draft)) && (!isSame(row, draft.original) || row.updatedAt !== draft.updatedAt)

export function AnnouncementEditor(props: Props) {
  const { board, draftKey, edited, isLoading, kept, leave, mayChange, onSaved } = props
  const tr = useTr()
  const [first] = useState(() => begin(edited?.row))
  const draft = useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? first
  const [busy, setBusy] = useState(false)
  const [trouble, setTrouble] = useState<Trouble>()

  const isAllowed = mayChange && (!edited || edited.row?.canManage === true)
  const hasConflict = edited?.row !== undefined && isOutdated(draft, edited.row)
  const canSave = isAllowed && !isLoading && !hasConflict && !announcementProblem(draft)
  const keep = (changes: Partial<PaperDraft>) =>
    kept.keep(draftKey, { ...(kept.get(draftKey) ?? draft), ...changes })
  const save = async () => {
    if (busy || !canSave) return
    setBusy(true)
    const outcome = await (edited
      ? board.edit(edited.id, draft)
      : board.publish(draft, (lost) => keep({ lost })))
    setBusy(false)
    setTrouble(outcome)
    if (outcome) return
    kept.drop(draftKey)
    onSaved()
  }
  return (
    <Sheet
      title={tr(edited ? '编辑公告' : '发布公告')}
      tall
      close={() => {
        if (!busy) leave(trouble?.isUnconfirmed)
      }}
      actions={
        <Button
          kind="primary"
          size="tall"
          busy={busy}
          disabled={!canSave && !busy}
          onClick={() => void save()}
        >
          {tr(busy ? '保存中…' : edited ? '保存' : '发布')}
        </Button>
      }
    >
      <div className={styles.form}>
        <PaperFields
          draft={draft}
          titleLimit={titleLimit}
          bodyLimit={bodyLimit}
          readOnly={busy}
          onChange={keep}
          onSend={() => void save()}
        />
        {trouble?.text && <Notice tone="danger">{trouble.text}</Notice>}
        {!isAllowed && !isLoading && (
          <Notice tone="danger">{tr('公告或管理权限已变化，请刷新后重试。')}</Notice>
        )}
        {isAllowed && hasConflict && !busy && (
          <Notice tone="danger">{tr('公告已被更新，请保留草稿后重新打开编辑。')}</Notice>
        )}
        <p className={styles.note}>{tr('全员可见')}</p>
      </div>
    </Sheet>
  )
}
