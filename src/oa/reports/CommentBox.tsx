/*
 * Edits the draft of a comment on a report and sends it. The text isn't local state: it lives in
 * kept under draftKey, and the editor writes its changes there through keep. Sending goes through
 * opened.comment, which yields a Trouble on failure; onTrouble hands that to the parent, which
 * passes it back for display. The draft is dropped after a send without trouble, or when
 * useArrival calls back.
 */
import { type KeyboardEvent, useRef } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { ComposerCard, ComposerRow } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useTr } from '#i18n/locale.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { limitCounter } from '#shared/text/codePoints.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import type { PaperDraft } from '../papers/keptPapers.ts'
import type { Trouble } from '../papers/sendOnce.ts'
import { useArrival } from '../papers/useArrival.ts'
import styles from './CommentBox.module.css'
import type { OpenReport } from './OpenReport.ts'

const commentLimit = 1000

const blank: PaperDraft = { title: '', body: '', original: { title: '', body: '' } }

interface Props {
  opened: OpenReport
  kept: KeptDrafts<PaperDraft>
  draftKey: string
  disabled: boolean
  /** Why the last comment wasn't sent, or not deleted. */
  trouble: Trouble | undefined
  onTrouble: (trouble: Trouble | undefined) => void
  onSent: () => void
}

/** Where a comment on a report is written. */
export function CommentBox({ opened, kept, draftKey, disabled, trouble, onTrouble, onSent }: Props) {
  const tr = useTr()
  const { isWriting, report } = useStore(opened)
  // Hooks must run on every render, so the paged rows are read even when hasPages is false and the
  // report's own comments are used.
  const paged = useStore(opened.comments, ({ rows }) => rows)
  const draft = useStore(kept, ({ drafts }) => drafts.get(draftKey)) ?? blank
  const field = useRef<ComposerField>(null)
  const composition = useComposition()
  const { max, over, used } = limitCounter(draft.body, commentLimit)
  const canSend = !disabled && used > 0 && !over
  // Starts from what is kept now and not from this render's draft, because a call in the middle of
  // sending could otherwise put back older values.
  const keep = (changes: Partial<PaperDraft>) =>
    kept.keep(draftKey, { ...(kept.get(draftKey) ?? blank), ...changes })

  // Enter gets here without passing the button, so its conditions are checked again. A second call
  // while writing does nothing.
  const send = async () => {
    if (!canSend || isWriting) return
    const outcome = await opened.comment(draft, (lost) => keep({ lost }))
    // An undefined outcome is passed on too, which clears the trouble of an earlier try. After a
    // trouble the draft stays, ready for another send.
    onTrouble(outcome)
    if (outcome) return
    kept.drop(draftKey, { body: draft.body })
    onSent()
  }
  const rows = opened.hasPages ? paged : report.comments
  // This way out drops the draft and clears the trouble, but doesn't call onSent.
  useArrival({ draft, isSending: isWriting, rows, me: opened.me }, () => {
    kept.drop(draftKey)
    onTrouble(undefined)
  })
  const onKeyDown = (event: KeyboardEvent) => {
    // Shift+Enter and the keys that composition takes are left to the editor. For a plain Enter
    // the default is stopped even when canSend is false, so it adds no line break.
    if (event.key !== 'Enter' || event.shiftKey || composition.takes(event)) return
    event.preventDefault()
    void send()
  }
  // While writing, the button is busy but not disabled; a click that still gets through ends at
  // the isWriting check in send.
  return (
    <div className={styles.dock}>
      {trouble?.text && (
        <p role="alert" className={styles.trouble}>
          {trouble.text}
        </p>
      )}
      <ComposerCard>
        <ComposerRow>
          <AutoGrowField value={draft.body} textareaRef={field}>
            <ComposerEditor
              inputRef={field}
              value={draft.body}
              label={tr('写下你的评论')}
              placeholder={tr('写下你的评论…')}
              disabled={isWriting}
              enterKeyHint="send"
              onDraft={(element) => keep({ body: getComposerText(element) })}
              onKeyDown={onKeyDown}
              {...composition.handlers}
            />
          </AutoGrowField>
          <span className={styles.send}>
            <Button
              kind="primary"
              size="small"
              busy={isWriting}
              disabled={!canSend && !isWriting}
              onMouseDown={preventButtonFocusSteal}
              onClick={() => void send()}
            >
              {tr(isWriting ? '发送中…' : '发送')}
            </Button>
          </span>
        </ComposerRow>
      </ComposerCard>
      <span className={styles.count} data-over={over || undefined}>
        {used}/{max}
      </span>
    </div>
  )
}
