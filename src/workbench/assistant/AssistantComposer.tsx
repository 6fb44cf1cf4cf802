/*
 * Joins the shared result composer to the assistant's thread. Text goes into the thread's draft
 * and pictures into its images; both come back through three stores: the thread, its images and
 * their uploads. Sending itself is left to the parent, and is held back while a question is under
 * way.
 */
import { ResultComposer } from '#composer/result/ResultComposer.tsx'
import { workbenchAskMaxChars } from '#shared/results/limits.ts'
import { limitCounter } from '#shared/text/codePoints.ts'
import { countNote } from '#ui/kit/countNote.ts'
import { FieldNote } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import { composerAttachment } from '../results/detail/CommentUploads.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import type { Workbench } from '../Workbench.ts'
import styles from './AssistantSheet.module.css'
import type { AssistantThread } from './AssistantThread.ts'
import { canAsk } from './StagedImages.ts'

interface Props {
  workbench: Workbench
  thread: AssistantThread
  /**
   * Does the sending; called only while `canSend` holds, which is checked again at the moment of
   * the call.
   */
  onSend: () => void
}

/**
 * Fills the callbacks of the shared composer that this place has no use for: replies, selection
 * and recording.
 */
const nothing = () => {}

/** Where a question is written. */
export function AssistantComposer({ workbench, thread, onSend }: Props) {
  const tr = useWorkbenchTr()
  const { conv, files, signIn } = workbench
  const { images } = thread
  const { draft, startedAt } = useStore(thread)
  const { uploads } = useStore(images.uploads)
  const { notice } = useStore(images)
  // Only decides about the note below the composer; whether the draft may be sent is for `canAsk`
  // to say.
  const count = limitCounter(draft, workbenchAskMaxChars)
  const isBusy = startedAt !== undefined
  const canSend = !isBusy && canAsk(draft, uploads)
  const pickGallery = () => {
    // Asked at each pick, since pictures may have been added or removed meanwhile. With no room
    // left the gallery stays shut and a notice tells why; a failure of the gallery or of adding
    // ends in `images.tell`.
    const imagesRemaining = images.room()
    if (imagesRemaining <= 0) images.tellFull()
    else void files.gallery({ imagesRemaining }).then(images.add).catch(images.tell)
  }
  return (
    <div className={styles.composer}>
      {notice && (
        <p role="alert" className={styles.notice}>
          {notice}
          <IconButton
            icon="close"
            size={14}
            label={tr('关闭提示', 'Dismiss notice')}
            onClick={images.dismiss}
          />
        </p>
      )}
      <ResultComposer
        place={[signIn.me, 'workbench assistant', conv]}
        draft={draft}
        busy={isBusy}
        stop={thread.stop}
        canSend={canSend}
        placeholder={tr('问进度或安排代办…')}
        attachmentsEnabled
        imagesOnly
        disableVoice
        attachments={uploads.map(composerAttachment)}
        clearReply={nothing}
        edit={thread.setDraft}
        select={nothing}
        send={() => canSend && onSend()}
        add={(added) => images.add(added.map(files.file))}
        remove={images.remove}
        retry={images.uploads.retry}
        record={nothing}
        fail={images.tell}
        pickGallery={pickGallery}
      />
      {count.over && <FieldNote {...countNote(count)} />}
    </div>
  )
}
