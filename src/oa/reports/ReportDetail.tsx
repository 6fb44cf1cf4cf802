/*
 * Shows one opened report: its text, its comments, a box for a new comment, and overlays for
 * managing and editing. The report's state lives in `opened`, which is passed on to the comment
 * list, the comment box and the editor, so they work on the same object. Unsent text lives in
 * `kept` under a key for this report, and together with a running write it decides whether leaving
 * needs a question. `trouble` is the one piece of state that sending and deleting a comment share.
 */
import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useBackQuestion, useBusyQuestion } from '#ui/layers/leaving.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useTimeZone } from '#ui/useToday.ts'
import { oaPersonName } from '../approvals/approvalTexts.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import type { Organisation } from '../Organisation.ts'
import { isDirty, type PaperDraft } from '../papers/keptPapers.ts'
import type { Trouble } from '../papers/sendOnce.ts'
import { useDropDraft } from '../papers/useDropDraft.ts'
import { CommentBox } from './CommentBox.tsx'
import { EditReport } from './EditReport.tsx'
import type { OpenReport } from './OpenReport.ts'
import { PersonFace } from './PersonFace.tsx'
import { ReportCommentList } from './ReportCommentList.tsx'
import styles from './ReportDetail.module.css'
import { formatReportTime, type OaReport, reportKindLabel } from './report.ts'

interface Props {
  organisation: Organisation
  report: OpenReport
  /**
   * Drafts by key. This page uses two keys of it, one for the unsent comment and one for the edit
   * form.
   */
  kept: KeptDrafts<PaperDraft>
  say: (text: string) => void
  onBack: () => void
  /** It was deleted. */
  onGone: () => void
}

/** One report, with what is said about it. */
export function ReportDetail({ organisation, report: opened, kept, say, onBack, onGone }: Props) {
  const tr = useTr()
  const { error, isLoading, isWriting, report } = useStore(opened)
  const managing = useOver()
  const editing = useOver()
  // What went wrong last with a comment. The comment box sets it after sending and `deleteComment`
  // sets it after deleting.
  const [trouble, setTrouble] = useState<Trouble>()
  const confirm = useConfirm()
  const dropDraft = useDropDraft(kept)
  // Both ids are in the key, so comments begun under two reports don't mix: organisation o1 and
  // report r1 give `comment o1 r1`. The first word keeps it apart from the edit form's `report o1
  // r1`.
  const commentKey = `comment ${organisation.id} ${opened.id}`
  // A draft of nothing but white space doesn't count, so it holds nobody back.
  const hasComment = useStore(kept, ({ drafts }) => {
    const draft = drafts.get(commentKey)
    return draft !== undefined && isDirty(draft) && draft.body.trim() !== ''
  })
  // A comment whose sending ended unconfirmed may have arrived, so it no longer holds the page,
  // and its draft stays. With '收到' in the box and no write running, this is true before sending
  // and false once `isUnconfirmed` is set. A running write holds the page in either case.
  const isHeld = (hasComment && !trouble?.isUnconfirmed) || isWriting
  // Reads the snapshot at the moment of leaving, since a write may have begun after the last
  // render. While one runs the answer is no, and the question about the draft isn't even asked.
  const mayLeave = () => !opened.snapshot().isWriting && dropDraft(commentKey, tr('放弃未发送的评论？'))
  useBackQuestion(isHeld, mayLeave)
  useBusyQuestion(isHeld, mayLeave, () => trouble !== undefined)
  // With an error, the report on show is the one loaded earlier, so managing is withheld. The rows
  // in the sheet check this too, because the error can come while the sheet is already open.
  const canManage = report.canManage && !error

  // Deletes the report from within the question, then clears up and leaves. When the question ends
  // without a removal, nothing else happens.
  const remove = async () => {
    const isRemoved = await confirm({
      message: tr('确定删除这篇汇报?'),
      confirmText: tr('删除'),
      danger: true,
      // The text of a failure goes back to the question, not to `trouble`, which belongs to
      // comments. No text means that it was deleted.
      act: async () => (await opened.remove())?.text,
    })
    if (!isRemoved) return
    // The unsent comment goes with its report. Otherwise it would stay in `kept` under a key whose
    // report is gone.
    kept.drop(commentKey)
    onGone()
    say(tr('已删除'))
  }
  // Here the question yields just yes or no and the deletion follows it, unlike in `remove`. What
  // comes back goes to `trouble`, and so to the comment box.
  const deleteComment = async (id: string) => {
    const question = { message: tr('删除这条评论？'), confirmText: tr('删除'), danger: true }
    if (await confirm(question)) setTrouble(await opened.deleteComment(id))
  }
  return (
    <div className={styles.page}>
      <div className={styles.scroll}>
        <PageHeader
          title={tr('汇报详情')}
          backLabel={tr('返回汇报列表')}
          onBack={onBack}
          actions={
            canManage && <IconButton icon="more" label={tr('汇报管理')} onClick={() => managing.open(true)} />
          }
        />
        <div className={styles.content}>
          <OaErrorRetry error={error} loading={isLoading} retry={() => void opened.refresh()}>
            <small>{tr('正在显示上次加载的信息')}</small>
          </OaErrorRetry>
          <ReportText report={report} />
          <ReportCommentList
            opened={opened}
            disabled={isWriting || error !== ''}
            onDelete={(id) => void deleteComment(id)}
          />
        </div>
      </div>
      <CommentBox
        opened={opened}
        kept={kept}
        draftKey={commentKey}
        disabled={error !== ''}
        trouble={trouble}
        onTrouble={setTrouble}
        onSent={() => say(tr('评论已发送'))}
      />
      <Opened over={managing}>
        {(_, close) => (
          <Sheet title={tr('汇报管理')} close={close}>
            <div className={styles.actions}>
              <Row
                icon="pencil"
                title={tr('编辑汇报')}
                leads="nowhere"
                disabled={!canManage}
                onClick={() => {
                  // The sheet is closed first, so that the editor doesn't open on top of it.
                  close()
                  editing.open(true)
                }}
              />
              <Row
                icon="trash"
                title={tr('删除汇报')}
                danger
                leads="nowhere"
                disabled={!canManage}
                onClick={() => void remove()}
              />
            </div>
          </Sheet>
        )}
      </Opened>
      <Opened over={editing}>
        {(_, close) => (
          <EditReport
            opened={opened}
            kept={kept}
            draftKey={`report ${organisation.id} ${opened.id}`}
            close={close}
            onSaved={() => say(tr('已更新'))}
          />
        )}
      </Opened>
    </div>
  )
}

function ReportText({ report }: { report: OaReport }) {
  const tr = useTr()
  const locale = useLocale()
  const timeZone = useTimeZone()
  // `readReport` sets `updatedAt` to `createdAt` when the relay gives no usable time of change, so
  // the strict comparison below shows no edit note then. An empty `to` gets a sentence of its own
  // instead of a label with nothing after it.
  const { author, body, createdAt, kind, title, to, updatedAt } = report
  return (
    <Card>
      <article className={styles.paper}>
        <div className={styles.author}>
          <PersonFace person={author} size={40} />
          <div className={styles.who}>
            <strong>{oaPersonName(author)}</strong> {author.realName && <span>{author.username}</span>}
            <small>
              {reportKindLabel(kind, tr)} · {formatReportTime(createdAt, locale, timeZone)}
            </small>
          </div>
        </div>
        <h2 className={styles.title}>{title}</h2>
        <p className={styles.body} dir="auto">
          {body}
        </p>
        <p className={styles.note}>
          {updatedAt > createdAt && (
            <span>
              {tr('编辑于')} {formatReportTime(updatedAt, locale, timeZone)}
            </span>
          )}
          <span>{to.length > 0 ? `${tr('提交给')} ${to.join('、')}` : tr('未指定接收人')}</span>
          <span>{tr('企业成员可见；接收人仅用于通知。')}</span>
        </p>
      </article>
    </Card>
  )
}
