/*
 * Draws the sheet in which an announcement is written or changed. The text lives in `kept` under
 * `draftKey`, not in the component, so it can outlast the sheet. Typing goes through `keep`, and
 * `save` hands the draft to the board; without trouble `finish` drops the draft, closes and
 * reports. Meanwhile the rows of the list are watched: a newer text blocks saving, and a draft
 * that turns up among them needs no second sending.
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
import { useArrival } from '../papers/useArrival.ts'
import { useDropDraft } from '../papers/useDropDraft.ts'
import { type AnnouncementBoard, announcementProblem, bodyLimit, titleLimit } from './AnnouncementBoard.ts'
import type { OaAnnouncement } from './announcement.ts'

interface Props {
  board: AnnouncementBoard
  kept: KeptDrafts<PaperDraft>
  draftKey: string
  /** The announcement that is changed, with its newest row as long as the list has it; else a new one is written. */
  edited: { id: string; row: OaAnnouncement | undefined } | undefined
  mayChange: boolean
  isLoading: boolean
  close: Close
  onSaved: () => void
}

const nothing = { title: '', body: '' }
const blank: PaperDraft = { ...nothing, original: nothing }

export function AnnouncementEditor(props: Props) {
  const { board, draftKey, edited, isLoading, kept, close, mayChange, onSaved } = props
  const tr = useTr()
  // A kept draft goes before the row, which is just the starting point when nothing was kept.
  const draft =
    useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? (edited?.row ? beginEdit(edited.row) : blank)
  const dropDraft = useDropDraft(kept)
  const [busy, setBusy] = useState(false)
  const [trouble, setTrouble] = useState<Trouble>()

  // A new one needs `mayChange` alone. A change also needs its row, so one that has left the list
  // can't be saved.
  const isAllowed = mayChange && (!edited || edited.row?.canManage === true)
  const newer = edited?.row && isOutdated(draft, edited.row) ? edited.row : undefined
  const canSave = isAllowed && !newer && !announcementProblem(draft)
  // Merges into what `kept` holds now, not into the draft of this render: `publish` calls it with
  // `lost` while it is under way, and an older draft must not come back with it.
  const keep = (changes: Partial<PaperDraft>) =>
    kept.keep(draftKey, { ...(kept.get(draftKey) ?? draft), ...changes })
  // What the list has brought instead tells why it isn't saved.
  const change = async (id: string) =>
    (await board.maySave(id, draft)) ? board.edit(id, draft) : { text: '' }
  const save = async () => {
    if (busy || !canSave) return
    setBusy(true)
    // A change that `maySave` turns down yields `{ text: '' }`. As an object it keeps the sheet
    // open, and its empty text shows no notice.
    const outcome = await (edited ? change(edited.id) : board.publish(draft, (lost) => keep({ lost })))
    setBusy(false)
    setTrouble(outcome)
    if (!outcome) finish()
  }
  const finish = () => {
    // Still the text that was sent, because the fields are read-only while busy.
    kept.drop(draftKey, { title: draft.title, body: draft.body })
    close()
    onSaved()
  }
  const rows = useStore(board.list, (list) => list.rows)
  useArrival({ draft, isSending: busy, rows, me: board.me }, () =>
    // Whoever comes back later wants to write another one.
    trouble ? finish() : kept.drop(draftKey),
  )
  const mayClose = () => {
    // The outcome has to arrive in an open sheet, which then shows it or finishes.
    if (busy) return false
    // Opened again, it goes on from what the others have written.
    if (newer) keep(overNewer(draft, newer))
    // Both leave without a question, as the draft stays in `kept`: after newer text it was just
    // rebased, and after an unconfirmed sending it may still be needed.
    if (newer || trouble?.isUnconfirmed) return true
    return dropDraft(draftKey, tr('放弃未保存的公告内容？'), edited?.row)
  }
  return (
    <PaperSheet
      title={tr(edited ? '编辑公告' : '发布公告')}
      close={close}
      mayClose={mayClose}
      action={tr(busy ? '保存中…' : edited ? '保存' : '发布')}
      busy={busy}
      canSend={canSave}
      onSend={save}
      note={tr('全员可见')}
    >
      <PaperFields
        draft={draft}
        titleLimit={titleLimit}
        bodyLimit={bodyLimit}
        readOnly={busy}
        onChange={keep}
      />
      {trouble?.text && <Notice tone="danger">{trouble.text}</Notice>}
      {!isAllowed && !isLoading && (
        <Notice tone="danger">{tr('公告或管理权限已变化，请刷新后重试。')}</Notice>
      )}
      {isAllowed && newer && !busy && (
        <NewerPaper text={tr('公告已被更新，请保留草稿后重新打开编辑。')} paper={newer} />
      )}
    </PaperSheet>
  )
}
