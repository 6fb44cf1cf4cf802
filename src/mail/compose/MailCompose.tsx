/*
 * Shows the form for one mail and draws everything in it from the store in mail, keeping no copy
 * of the text here. Each keystroke goes to mail.write and comes back through useStore, while
 * saving, sending and deleting are methods of mail that set busy until they end. Mounting opens a
 * visit on the mail, and unmounting closes it, which also cancels work still under way. Two
 * questions stand before leaving, one for the way back and one for being led elsewhere, and both
 * depend on how far the mail has got.
 */
import { type ReactNode, useEffect, useId, useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { announce } from '#ui/announce.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { tellOverDialogs } from '#ui/layers/coverForReaders.ts'
import { useBackQuestion, useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import type { MailBeingWritten } from './MailBeingWritten.ts'
import styles from './MailCompose.module.css'
import { MailPageHeader } from './MailPageHeader.tsx'
import { SendProof } from './SendProof.tsx'

interface Props {
  mail: MailBeingWritten
  /** There are other mailboxes from which it could leave. */
  showsSender?: boolean
  onBack: () => void
  /** There is an answer to the sending, perhaps only after the page was left. */
  onSent: (hasLeft: boolean) => void
  /** The saved draft is gone: nothing is left to go on with. */
  onDeleted: () => void
}

/** What becomes of the text when its writer is led elsewhere. */
const consequences = {
  kept: '邮件还没写完，会保留在手机上，下次打开邮箱可以接着写。确定离开？',
  tooBig: '手机存不下这封邮件，离开后这里不再保留内容。确定离开？',
  mayHaveLeft: '邮件可能已经发出，离开后这里不再保留内容。确定离开？',
  isLeaving: '邮件正在发送，离开会中断发送。确定离开？',
}

/** The page on which a mail is written. */
export function MailCompose({ mail, showsSender = false, onBack, onSent, onDeleted }: Props) {
  const tr = useTr()
  const { busy, draft, fate, isGood, isUnsaved, note } = useStore(mail)
  const confirm = useConfirm()
  // open returns the function that ends its visit, so it can be the effect itself. Without it the
  // mail couldn't tell that the page was left, and an answer arriving late would still change it.
  useEffect(mail.open, [mail])
  // busy is 'sending' already while the draft is saved and the user is asked to confirm; fate
  // turns to 'mayHaveLeft' just before the send command goes out. Only both together mean that
  // leaving cuts a sending short. After an unclear answer fate stays but busy is gone.
  const isLeaving = busy === 'sending' && fate === 'mayHaveLeft'
  // Kept apart from confirm because it depends on isLeaving: when the sending is answered while
  // this question is open, it settles as staying, so that the outcome can be read.
  const confirmLeaving = useConfirm(isLeaving)
  // While the mail is leaving, the interruption outweighs whichever consequence the caller names.
  const askToLeave = (consequence: string) =>
    confirmLeaving({
      message: tr(isLeaving ? consequences.isLeaving : consequence),
      confirmText: tr('离开'),
      danger: !isLeaving,
    })
  // fate is undefined until something is written, so an untouched mail is left without a question.
  // The fallback to 'kept' only satisfies the type, as the question doesn't count without a fate.
  useLedAwayQuestion(fate !== undefined, () => askToLeave(consequences[fate ?? 'kept']))
  // Going back asks only about text that is in no draft: after a save isUnsaved is false and
  // nothing is asked, although fate may still be 'kept'.
  useBackQuestion(isUnsaved || isLeaving, () => askToLeave('没有保存的内容会丢掉。确定离开？'))
  const text = useRef<HTMLTextAreaElement>(null)
  const isEntering = useRef(false)
  // It depends on mail alone, so the cursor is placed once and not pulled back to the start with
  // each letter. Position 0 lies above the cited text.
  useEffect(() => {
    if (!mail.isFreshAnswer) return
    text.current?.focus({ preventScroll: true })
    text.current?.setSelectionRange(0, 0)
  }, [mail])
  // The proof shows the draft as the save returned it, since that is what gets sent. A false
  // answer covers a refused confirmation, a failure, an unclear result and a page left meanwhile;
  // onSent hears of them all.
  const send = async () => {
    const hasLeft = await mail.send((saved) =>
      confirm({ title: tr('确认发送'), message: <SendProof draft={saved} />, confirmText: tr('发送') }),
    )
    if (hasLeft) announce(tr('已发送'))
    onSent(hasLeft)
  }
  // mail.delete answers false when the command failed or the page was left, so onDeleted isn't
  // called while the draft may still be there. The reason for a failure appears as the note.
  const deleteDraft = async () => {
    const question = { title: tr('删除草稿'), message: tr('确定删除这封草稿？'), confirmText: tr('删除') }
    if ((await confirm({ ...question, danger: true })) && (await mail.delete())) onDeleted()
  }
  // Fields are read-only while busy because a save writes the returned to, cc, subject and body
  // over the draft; letters typed in between would be lost.
  const address = {
    inputMode: 'email',
    autoCapitalize: 'none',
    autoCorrect: 'off',
    spellCheck: false,
    readOnly: busy !== undefined,
  } as const
  return (
    <div className={styles.page}>
      <div className={styles.scroll}>
        <MailPageHeader
          title={tr('写信')}
          back={tr('取消')}
          onBack={onBack}
          actions={
            draft.id && (
              <IconButton
                icon="trash"
                label={tr('删除草稿')}
                disabled={busy !== undefined}
                onClick={() => void deleteDraft()}
              />
            )
          }
        />
        <FormFields className={styles.form} waits={busy !== undefined}>
          {showsSender && (
            <Line label={tr('发件人')}>{(id) => <output id={id}>{mail.account.email}</output>}</Line>
          )}
          <Line label={tr('收件人')}>
            {(id) => (
              <input
                id={id}
                {...address}
                value={draft.to}
                onChange={(event) => mail.write({ to: event.target.value })}
              />
            )}
          </Line>
          <Line label={tr('抄送')}>
            {(id) => (
              <input
                id={id}
                {...address}
                value={draft.cc}
                onChange={(event) => mail.write({ cc: event.target.value })}
              />
            )}
          </Line>
          <Line label={tr('主题')}>
            {(id) => (
              <input
                id={id}
                readOnly={busy !== undefined}
                value={draft.subject}
                onChange={(event) => mail.write({ subject: event.target.value })}
              />
            )}
          </Line>
          {draft.leftOut && (
            <p className={styles.leftOut}>
              <Icon name="paperclip" size={14} full />
              <span>
                {tr('附件不会一起发送')}: {draft.leftOut.join(', ')}
              </span>
            </p>
          )}
          <div className={styles.text} data-text={draft.body}>
            <textarea
              ref={text}
              onFocus={() => {
                // Focus comes before the click that caused it, so the click handler can tell the
                // first tap from later ones.
                isEntering.current = true
              }}
              onClick={({ currentTarget: { selectionStart, value } }) => {
                // Whoever comes with a tap below the text would write on behind what is cited.
                const isBehind = isEntering.current && selectionStart === value.length
                // With '\n\n> At one?' a first tap below the text lands at its end and is moved to
                // 0. Once something stands above the citation the text no longer starts this way,
                // and the cursor stays where it was put.
                if (isBehind && value.startsWith('\n\n> ')) text.current?.setSelectionRange(0, 0)
                isEntering.current = false
              }}
              aria-label={tr('正文')}
              readOnly={busy !== undefined}
              value={draft.body}
              onChange={(event) => mail.write({ body: event.target.value })}
            />
          </div>
        </FormFields>
      </div>
      <div className={styles.foot}>
        <div role="status" className={styles.note} data-good={isGood || undefined}>
          {note && <Icon name={isGood ? 'check' : 'warn'} size={14} full />}
          {note && (
            <span key={note} ref={tellOverDialogs}>
              {note}
            </span>
          )}
        </div>
        <Button size="tall" busy={busy === 'saving'} disabled={busy === 'sending'} onClick={mail.save}>
          {tr('保存草稿')}
        </Button>
        <Button
          kind="primary"
          size="tall"
          busy={busy === 'sending'}
          disabled={busy === 'saving' || draft.to === ''}
          onClick={() => void send()}
        >
          {tr('发送')}
        </Button>
      </div>
    </div>
  )
}

/**
 * Makes the id itself and hands it to the field through children, so that label and field can't
 * get different ones.
 */
function Line({ label, children }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId()
  return (
    <div className={styles.line}>
      <label htmlFor={id}>{label}</label>
      {children(id)}
    </div>
  )
}
