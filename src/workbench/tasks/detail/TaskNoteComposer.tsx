/*
 * Shows a task's note as a single line or as a full form, depending on the note's isOpen. Words,
 * files, reply target and sending state live in the TaskNote, so switching between the two loses
 * none of them. Typing goes from the editor into note.draft and comes back as the field's value.
 * Sending goes from the form up to the composer, which calls note.send and then sees to the focus.
 */
import { type KeyboardEvent, type Ref, useEffect, useRef } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import { ComposerCard } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import {
  type ComposerField,
  getComposerSelection,
  getComposerText,
  setComposerCaret,
  writeOn,
} from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { QuotedInDraft } from '#composer/quotes/QuotedInDraft.tsx'
import { useComposition } from '#composer/useComposition.ts'
import { useLocale } from '#i18n/locale.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { useStore } from '#ui/useStore.ts'
import { MentionInput } from '../../discussion/MentionInput.tsx'
import type { ReplyTarget } from '../../discussion/replyTarget.ts'
import { usePickerPeople } from '../../discussion/usePickerPeople.ts'
import { nameOf } from '../../people/mentionIdentity.ts'
import { peopleOf } from '../../people/People.ts'
import type { WorkbenchTask } from '../../records/task.ts'
import { GroupMarkdown } from '../../texts/GroupMarkdown.tsx'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { Workbench } from '../../Workbench.ts'
import { AttachmentTools, fileTarget } from '../parts/AttachmentTools.tsx'
import { stagedTiles } from '../parts/StagedAttachments.ts'
import { activeAssigneeNames, noteWords, taskNoteMode } from './noteMode.ts'
import { canSend, type TaskNote } from './TaskNote.ts'
import styles from './TaskNoteComposer.module.css'

interface Props {
  workbench: Workbench
  task: WorkbenchTask
  note: TaskNote
}

/** Where a note to a task is written: a line that opens into a form. */
export function TaskNoteComposer({ workbench, task, note }: Props) {
  const tr = useWorkbenchTr()
  const isEnglish = useLocale() === 'en'
  const { isOpen } = useStore(note)
  const members = useStore(peopleOf(workbench), (view) => view.members)
  const trigger = useRef<HTMLButtonElement>(null)
  // While the form is open, going back only folds it to the line. The collapse also closes the
  // list of names, and the draft and files stay in the note.
  useBackHandlerWhen(isOpen, () => {
    note.collapse()
    return true
  })
  // A task that takes notes again opens neither the form nor the list of names by itself.
  useEffect(() => note.collapse, [note])
  // Worked out once for both shapes, so that the line and the form speak of the same mode of the
  // task.
  const words = noteWords(taskNoteMode(task), activeAssigneeNames(task, members), isEnglish, tr)
  const send = async () => {
    // A note that has gone out folds its form, so the trigger isn't mounted yet when send
    // resolves. Waiting a frame lets it appear before it takes the focus, and the optional call
    // covers a page that was left meanwhile. After a failed send the form stays as it is and the
    // focus isn't moved.
    if (await note.send()) requestAnimationFrame(() => trigger.current?.focus({ preventScroll: true }))
  }
  return isOpen ? (
    <NoteForm workbench={workbench} note={note} words={words} onSend={() => void send()} />
  ) : (
    <NotePrompt ref={trigger} note={note} words={words} />
  )
}

type Words = ReturnType<typeof noteWords>

interface PromptProps {
  /**
   * Lands on the button, which the composer focuses after a successful send.
   */
  ref: Ref<HTMLButtonElement>
  note: TaskNote
  words: Words
}

function NotePrompt({ ref, note, words }: PromptProps) {
  const tr = useWorkbenchTr()
  const { problem } = useStore(note)
  const { draft } = useStore(note.draft)
  const { staged } = useStore(note.files)
  // False without files, so that the chain below falls through to the hint. The order there is
  // problem, draft, files, hint: with the draft "abc" and two files, the line reads "abc". A
  // problem alone doesn't turn the button into the one for going on.
  const ready = staged.length > 0 && fillPlaceholders(tr('已选 {n} 个附件…'), { n: staged.length })
  return (
    <div className={styles.prompt}>
      <Icon name={words.icon} size={18} full />
      <span
        className={styles.hint}
        role={problem ? 'alert' : undefined}
        data-draft={draft !== '' || undefined}
      >
        {problem || draft || ready || words.hint}
      </span>
      <Button ref={ref} size="small" onClick={note.open}>
        {draft || ready ? tr('继续编辑') : words.trigger}
      </Button>
    </div>
  )
}

interface FormProps extends Omit<PromptProps, 'ref'> {
  workbench: Workbench
  /**
   * This is the composer's send rather than note.send, as only the composer can reach the trigger
   * afterwards.
   */
  onSend: () => void
}

function NoteForm({ workbench, note, words, onSend }: FormProps) {
  const tr = useWorkbenchTr()
  const view = useStore(note)
  // The view is kept whole because canSend takes both isSending and reply from it.
  const { isSending, problem, reply } = view
  const { draft } = useStore(note.draft)
  const files = useStore(note.files)
  const people = usePickerPeople(workbench, { includesSelf: true })
  const field = useRef<ComposerField>(null)
  const composition = useComposition()
  // Locks the field, the files and the reply banner together, so the note can't be edited here
  // while it is going out. The collapse button is left out of this and works during sending too.
  const isBlocked = isSending || files.isPicking
  // Runs on opening and whenever the reply target changes, including its removal, so that somebody
  // can write on without clicking into the field.
  useEffect(() => writeOn(field.current), [reply])

  const focus = (caret?: number) =>
    // The field has the new text with the next frame.
    requestAnimationFrame(() => {
      writeOn(field.current)
      // Compared with undefined because 0 is a real position, the very start of the text.
      if (caret !== undefined && field.current) setComposerCaret(field.current, caret)
    })
  const mention = () => {
    if (!field.current) return
    const { end, start } = getComposerSelection(field.current)
    const before = draft.slice(0, start)
    // The new @ takes the place of the selection, with a space before it only if a non-space
    // character precedes. In "ask him now" with "him" selected, before is "ask ", the draft
    // becomes "ask @ now" and the caret is put at 5. With the caret right after "hi", a space is
    // added and the text up to the caret is "hi @".
    const upToCaret = `${before}${/\S$/.test(before) ? ' ' : ''}@`
    note.draft.editDraft(upToCaret + draft.slice(end), upToCaret.length)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    // Enter alone is left to the editor; Ctrl or Cmd is needed to send. An Enter that the
    // composition claims, as when an input method confirms its text, doesn't send either.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || composition.takes(event)) return
    event.preventDefault()
    // The shortcut goes past the button's disabled state, but note.send runs canSend itself and
    // returns false for an empty or overlong note.
    onSend()
  }
  const { uploading } = files
  // Undefined without a reply, which selects the general placeholder. The banner's non-null
  // assertion leans on being drawn only when there is a reply.
  const author = reply && nameOf(people.members, reply.author)
  return (
    <div className={styles.form} {...fileTarget(note.files, isBlocked)}>
      <MentionInput
        workbench={workbench}
        draft={note.draft}
        people={people}
        disabled={isBlocked}
        onDone={focus}
      />
      <ComposerCard>
        {!reply && words.banner && (
          <p className={styles.banner}>
            <Tag tone="ai">{words.banner.tag}</Tag>
            {words.banner.text}
          </p>
        )}
        {reply && (
          <ReplyBanner
            reply={reply}
            name={author!}
            disabled={isBlocked}
            onRemove={() => note.answer(undefined)}
          />
        )}
        <div className={styles.field}>
          <AutoGrowField value={draft} textareaRef={field}>
            <ComposerEditor
              inputRef={field}
              value={draft}
              label={tr('任务批注')}
              placeholder={
                author ? fillPlaceholders(tr('回复 {name}…'), { name: author }) : words.placeholder
              }
              disabled={isBlocked}
              enterKeyHint="enter"
              onDraft={(element) =>
                note.draft.editDraft(getComposerText(element), getComposerSelection(element).start)
              }
              onSelect={(element) => {
                const { end, start } = getComposerSelection(element)
                // The caret can move by click or arrow key without any change of text, which
                // onDraft wouldn't pass on to the draft.
                note.draft.select(start, end)
              }}
              onKeyDown={onKeyDown}
              {...composition.handlers}
            />
          </AutoGrowField>
        </div>
        {files.staged.length > 0 && (
          <AttachmentShelf
            items={stagedTiles(files)}
            busy={isBlocked}
            onRemove={({ key }) => note.files.remove(key)}
            onClear={note.files.clear}
            onAdd={() => void note.files.pick()}
          />
        )}
        {uploading && (
          <p className={styles.status}>
            {fillPlaceholders(tr('正在上传 {status}…'), {
              status: `${uploading.name} · ${Math.round(uploading.percent)}%`,
            })}
          </p>
        )}
        {problem && (
          <p role="alert" className={styles.problem}>
            {problem}
          </p>
        )}
        <div className={styles.tools}>
          <AttachmentTools
            files={note.files}
            disabled={isBlocked}
            galleryLabel={tr('相册', 'Photos and videos')}
          />
          <IconButton
            icon="atSign"
            tone="dim"
            label={tr('提及同事')}
            disabled={isBlocked}
            onMouseDown={preventButtonFocusSteal}
            onClick={mention}
          />
          <IconButton icon="chevronDown" tone="dim" label={tr('收起', 'Collapse')} onClick={note.collapse} />
          <Button
            kind="primary"
            busy={isSending}
            disabled={!isSending && !canSend(draft, view, files)}
            onMouseDown={preventButtonFocusSteal}
            onClick={onSend}
          >
            {uploading ? tr('上传中…') : words.submit}
          </Button>
        </div>
      </ComposerCard>
    </div>
  )
}

interface ReplyProps {
  reply: ReplyTarget
  name: string
  disabled: boolean
  onRemove: () => void
}

/**
 * A quoted passage goes before the full text of the comment. Only null or undefined falls back to
 * that text, so an empty quotedText leaves the quote out altogether. The tag appears for every
 * author who isn't human, with its own wording for AI colleagues.
 */
function ReplyBanner({ reply: { author, quotedText, text }, name, disabled, onRemove }: ReplyProps) {
  const tr = useWorkbenchTr()
  return (
    <QuotedInDraft disabled={disabled} removeLabel={tr('取消回复')} onRemove={onRemove}>
      <span className={styles.answered}>
        {`${tr('回复', 'Replying to')} ${name}`}
        {author.kind !== 'human' && (
          <Tag tone="ai">{tr(author.kind === 'ai' ? '自动通知 AI 同事' : '自动通知机器人')}</Tag>
        )}
      </span>
      {(quotedText ?? text) && <GroupMarkdown summary text={quotedText ?? text} />}
    </QuotedInDraft>
  )
}
