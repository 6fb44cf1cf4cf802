import type { RefObject } from 'react'
import { ResultComposer } from '#composer/result/ResultComposer.tsx'
import type { ComposerHandle } from '#composer/result/resultComposerProps.ts'
import { useStore } from '#ui/useStore.ts'
import { MentionInput } from '../../discussion/MentionInput.tsx'
import { usePickerPeople } from '../../discussion/usePickerPeople.ts'
import { nameOf } from '../../people/mentionIdentity.ts'
import { composerAttachment } from './CommentUploads.ts'
import { canPost } from './CommentWriting.ts'
import type { OpenResult } from './OpenResult.ts'

interface Props {
  open: OpenResult
  editor: RefObject<ComposerHandle | null>
}

/** Where a comment is written. */
export function CommentComposer({ open, editor }: Props) {
  const { acts, workbench, writing } = open
  const { commentAttachments } = useStore(open)
  const { isBusy } = useStore(acts)
  const written = useStore(writing.draft)
  const { reply } = useStore(writing)
  const people = usePickerPeople(workbench)
  const { uploads } = useStore(writing.uploads)
  const canSend = !isBusy && canPost(written.draft, reply, uploads)
  const focus = (caret?: number) => {
    const { draft } = writing.draft.snapshot()
    // The field has the new text with the next frame; whoever has typed on by then keeps their place.
    requestAnimationFrame(() =>
      editor.current?.focus(writing.draft.snapshot().draft === draft ? caret : undefined),
    )
  }
  const pickGallery = () =>
    void workbench.files
      .gallery()
      .then(open.add)
      .catch((error: unknown) => acts.tell(error))
  return (
    <ResultComposer
      editor={editor}
      place={[workbench.signIn.me, 'result', workbench.conv, open.id]}
      draft={written.draft}
      busy={isBusy}
      canSend={canSend}
      reply={
        reply && {
          author: { ...reply.author, name: nameOf(people.members, reply.author) },
          text: reply.quotedText ?? reply.text,
        }
      }
      clearReply={() => writing.answer(undefined)}
      edit={writing.draft.editDraft}
      select={writing.draft.select}
      mentions={
        <MentionInput
          workbench={workbench}
          draft={writing.draft}
          people={people}
          disabled={isBusy}
          onDone={focus}
        />
      }
      attachmentsEnabled={commentAttachments}
      attachments={uploads.map(composerAttachment)}
      remove={writing.uploads.remove}
      retry={writing.uploads.retry}
      add={(files) => void open.add(files.map(workbench.files.file))}
      record={(recording) => void open.record(workbench.files.file(recording))}
      fail={(problem) => acts.tell(problem)}
      pickGallery={pickGallery}
      send={() => canSend && void open.send()}
    />
  )
}
