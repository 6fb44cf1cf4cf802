/*
 * Connects the text editor of a chat with its draft. The draft is the source of the text: typing
 * is written to it and comes back as the editor's value. Keys pass through composition and skills
 * before they can send, and an edit also reaches the skills, the typing notice and the mentions of
 * the parent. Pasted tables, files and mixed content are taken over here, while other pastes are
 * left to the browser.
 */
import type { ClipboardEvent, KeyboardEvent } from 'react'
import { flushSync } from 'react-dom'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { pastedFiles } from '#composer/attachments/pastedFiles.ts'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import {
  type ComposerField,
  getComposerSelection,
  getComposerText,
  setComposerCaret,
} from '#composer/composerText.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { type PastedTable, pastedTable } from '#composer/tables/pastedTable.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import { useTr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { normalizeAccount } from '#shared/account/names.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { useStore } from '#ui/useStore.ts'
import { splitPastedItems } from '../../data/send/composer/splitPastedItems.ts'
import { useIm } from '../../Im.ts'
import { useComposerDraft, useVisit } from '../ChatContext.ts'
import type { useSkills } from './useSkills.ts'

interface Props {
  skills: ReturnType<typeof useSkills>
  /** The user has changed the text. */
  onEdit: (before: string, text: string, selection: { end: number }) => void
  onFocus: () => void
  onSend: () => void
  onTable: (table: PastedTable) => void
}

/** Where the messages of a chat are typed. */
export function ChatField({ skills, onEdit, onFocus, onSend, onTable }: Props) {
  const tr = useTr()
  const { ctl, messaging } = useIm()
  const visit = useVisit()
  const composer = useComposerDraft()
  const { files, text } = useStore(composer)
  const enterSends = useEnterSends()
  const composition = useComposition()
  // Picking a skill goes first, or Enter would send the half-typed text instead of choosing from
  // the list. The result tells whether the line break was used up: true after a pick or when Enter
  // sends, false when it is to be typed.
  useLineBreak(visit.field, true, () => {
    if (skills.pick()) return true
    if (enterSends) onSend()
    return enterSends
  })

  /** Whoever was blocked isn't to see that the user is there. */
  const tellTyping = () => {
    // A chat that isn't found, or has no peer, gives an empty name to look up among the blocked.
    const { peer = '' } = messaging.chats.find(visit.conv) ?? {}
    if (!contactsFor(ctl).snapshot().blocked.has(normalizeAccount(peer))) messaging.typing.tell(visit.conv)
  }
  const handleDraftChange = (field: ComposerField) => {
    // Has to be read before composer.write: afterwards the draft holds the new text, and onEdit
    // would get the same string twice.
    const before = composer.snapshot().text
    const text = getComposerText(field)
    composer.write(text)
    skills.syncSelection(field)
    betweenKeys(tellTyping)
    onEdit(before, text, getComposerSelection(field))
  }
  const pressed = (event: KeyboardEvent) => {
    // Asked first for each key, because both skills and isSendKey need to know whether an input
    // method is still composing, when Enter belongs to it.
    const composing = composition.takes(event)
    if (skills.onKeyDown(event, composing)) return
    if (!isSendKey(enterSends, event.nativeEvent, composing)) return
    event.preventDefault()
    onSend()
  }
  // Returning before preventDefault leaves the paste to the browser. A table wins over files and
  // text that come with it, and goes to onTable without touching the draft.
  const handleComposerPaste = (event: ClipboardEvent) => {
    const { clipboardData } = event
    const table = pastedTable(clipboardData)
    const pasted = splitPastedItems(pastedFiles(clipboardData), clipboardData.getData('text/plain'))
    if (!table && !pasted.handled) return
    event.preventDefault()
    if (table) return onTable(table)
    composer.addToAttachmentTray([...pasted.images, ...pasted.files])
    const { current: field } = visit.field
    if (!pasted.text || !field) return
    // The pasted text replaces the selection. With 'abcd', selection 1 to 3 and 'XY' pasted, the
    // draft becomes 'aXYd' and the caret goes to 1 + 2 = 3.
    const { start, end } = getComposerSelection(field)
    const before = composer.snapshot().text
    // Rendered synchronously, because the caret can be set behind the new text only once the field
    // contains it.
    flushSync(() => composer.write(before.slice(0, start) + pasted.text + before.slice(end)))
    setComposerCaret(field, start + pasted.text.length)
  }
  return (
    <AutoGrowField value={text} textareaRef={visit.field}>
      <ComposerEditor
        inputRef={visit.field}
        value={text}
        placeholder={tr('发消息…')}
        attached={files.length > 0}
        enterKeyHint={enterSends ? 'send' : 'enter'}
        onDraft={handleDraftChange}
        onSelect={skills.syncSelection}
        onFocus={onFocus}
        onKeyDown={pressed}
        onPaste={handleComposerPaste}
        {...composition.handlers}
      />
    </AutoGrowField>
  )
}
