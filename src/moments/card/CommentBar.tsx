/*
 * Shows a sheet with a text field whenever the draft's `bar` is open. The text lives in the draft
 * and not in the component, so closing the sheet doesn't lose it. Typing goes to `draft.write`,
 * while Enter, a line break and the button all lead to `draft.send`.
 */
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useBackHandler } from '#ui/layers/back.ts'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import type { CommentDraft } from '../posts/CommentDraft.ts'
import styles from './CommentBar.module.css'

/** Where a comment is written, while one is. */
export const CommentBar = ({ draft }: { draft: CommentDraft }) => (
  <Opened over={draft.bar}>
    {({ isBack, replyTo }, close) => <Bar draft={draft} replyTo={replyTo} isBack={isBack} close={close} />}
  </Opened>
)

interface BarProps {
  draft: CommentDraft
  /**
   * Without a name the comment is for the post itself, and the hint is the general one.
   */
  replyTo: string
  isBack: boolean
  close: Close
}

function Bar({ draft, replyTo, isBack, close }: BarProps) {
  const tr = useTr()
  const { ctl } = useMomentsHost()
  const { distinctNameOf } = useContactNameResolver(ctl)
  const { text } = useStore(draft)
  const field = useRef<HTMLTextAreaElement>(null)
  const composition = useComposition()
  // Back closes the bar and goes no further: `true` says that it was taken.
  useBackHandler(() => {
    close()
    return true
  })
  // The sheet has given itself the focus before.
  useEffect(() => {
    // The caret goes behind what was already written. This runs only on mounting; on each change
    // it would pull the caret to the end while the user edits the middle.
    field.current?.focus()
    field.current?.setSelectionRange(text.length, text.length)
  }, [])
  const send = () => void draft.send()
  useLineBreak(field, true, () => {
    send()
    return true
  })
  const pressed = (event: KeyboardEvent) => {
    // Shift+Enter still makes a new line, and an Enter that belongs to an input method's
    // composition mustn't send a half-written word.
    if (event.key !== 'Enter' || event.shiftKey || composition.takes(event)) return
    event.preventDefault()
    send()
  }
  // Two people may have the same name, so the hint uses the distinct one, such as 王伟 (emma).
  const hint = replyTo ? `${tr('回复')} ${distinctNameOf(replyTo)}` : tr('评论…')
  return (
    <Sheet label={hint} close={close} unasked={isBack}>
      <div className={styles.bar}>
        <AutoGrowField value={text} textareaRef={field}>
          <textarea
            ref={field}
            rows={1}
            className={styles.field}
            value={text}
            placeholder={hint}
            aria-label={hint}
            onChange={(event) => draft.write(event.target.value)}
            onKeyDown={pressed}
            {...composition.handlers}
          />
        </AutoGrowField>
        <Button kind="primary" size="pill" disabled={!text.trim()} onClick={send}>
          {tr('发送')}
        </Button>
      </div>
    </Sheet>
  )
}
