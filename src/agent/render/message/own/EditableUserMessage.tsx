/*
 * Draws one stored text of the user, either as words with a line of actions below or, while an
 * unsent draft for its id exists, as an editor in the same place. The drafts live in the edits
 * store of EditingContext and not in the component: starting, typing, cancelling and sending all
 * write there, and useStore brings the change back.
 */
import { type ComponentProps, useContext } from 'react'
import { EditingContext } from '#agent/render/contexts.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { Quote } from '#shared/transcript/quotes.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import { useStore } from '#ui/useStore.ts'
import { MessageMeta } from '../MessageMeta.tsx'
import { quoteOf } from '../quoteLine.ts'
import { MessageEditor } from './MessageEditor.tsx'
import { editableText, resentText } from './resentText.ts'
import { shownText, type TextProps, UserEnclosures, UserWords } from './UserMessageText.tsx'
import { readUserPieces } from './userPieces.ts'

interface Props extends TextProps {
  createdAt?: number
  /** The message may be sent without words, since it carries something else. */
  allowEmpty?: boolean
  running?: boolean
  onEditResend?: (messageId: string, text: string) => void
  onQuote?: (quote: Quote) => void
}

/** A stored message of the user, which can be written anew and sent again. */
export function EditableUserMessage(props: Props) {
  const {
    id,
    text,
    hasAudio = false,
    createdAt,
    allowEmpty = false,
    running = false,
    onEditResend,
    onQuote,
  } = props
  const { edits } = useContext(EditingContext)
  const edit = useStore(edits, ({ drafts }) => drafts.get(id))
  // An empty string still counts as editable, so the checks below compare with undefined and don't
  // test for truth.
  const editable = id && onEditResend ? editableText(text, hasAudio, id) : undefined
  const { text: readable } = readableMessageText(shownText(props), id)
  const pieces = readUserPieces(shownText(props))
  const { quote, files } = pieces
  // If the readable text is blank, the quote that the message carries is offered for quoting
  // instead. If that is blank too, the action is left out.
  const quotable = isBlank(readable) ? (quote?.text ?? '') : readable

  if (edit && edit.state !== 'sent' && editable !== undefined) {
    return (
      <>
        <UserEnclosures {...pieces} />
        <EditorInThread
          id={id}
          edit={edit}
          quote={quote}
          allowEmpty={allowEmpty || quote !== undefined || files.length > 0}
          running={running}
          onChange={(edit) => edits.keep(id, edit)}
          onCancel={() => edits.drop(id)}
          onSend={() => {
            // The draft is marked as sent before the message goes out, which closes the editor at
            // once while its text stays in the store. The new object also drops an earlier error.
            edits.keep(id, { text: edit.text, state: 'sent' })
            // The draft holds only the editable words, so resentText has to put them back into the
            // stored text.
            onEditResend?.(id, resentText(text, edit.text, hasAudio))
          }}
        />
      </>
    )
  }
  // The state "new" is what makes the editor take the focus and scroll into view.
  const startEditing =
    editable !== undefined && !running ? () => edits.keep(id, { text: editable, state: 'new' }) : undefined
  return (
    <>
      <UserEnclosures {...pieces} />
      <UserWords {...pieces} selectable={onQuote !== undefined} onEdit={startEditing} />
      <MessageMeta
        createdAt={createdAt}
        text={readable}
        forwarded={{ text: shownText(props) }}
        onEdit={startEditing}
        onQuote={onQuote && !isBlank(quotable) ? () => onQuote(quoteOf('user', quotable)) : undefined}
      />
    </>
  )
}

/** Other phones may write on meanwhile: what goes with the message is told as it is now. */
function EditorInThread({
  id,
  ...props
}: { id: string } & Omit<ComponentProps<typeof MessageEditor>, 'later'>) {
  // As a component of its own it listens for messages only while an editor is open.
  const { countAfter, onMessages } = useContext(EditingContext)
  const later = useStore({ subscribe: onMessages, snapshot: () => countAfter(id) })
  return <MessageEditor later={later} {...props} />
}
