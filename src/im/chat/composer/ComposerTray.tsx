/*
 * Shows what is attached to the draft: the progress of files being prepared, the shelf of chosen
 * files and the quoted message. Files and quote are read from the draft's store, and removing them
 * goes back to that same store, so the tray keeps no state of its own. Adding files is left to the
 * caller through `onAdd`.
 */
import type { ReactNode } from 'react'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { QuotedInDraft } from '#composer/quotes/QuotedInDraft.tsx'
import { QuotePreview } from '#composer/quotes/QuotePreview.tsx'
import { attachmentSize, isImageAttachment, isVideoAttachment } from '#media/picker/handles/attachments.ts'
import { useStore } from '#ui/useStore.ts'
import type { TrayItem } from '../../data/send/composer/ChatComposer.ts'
import { useIm } from '../../Im.ts'
import { useComposerDraft } from '../ChatContext.ts'
import { useIsWithdrawn } from '../rows/useIsWithdrawn.ts'
import { useSenderName } from '../search/useSenderName.ts'
import { Preparing } from './Preparing.tsx'

/**
 * An image is asked for before a video, and whatever is neither becomes a plain file. The key is
 * that of the tray item, because the shelf hands it back for `removeFile`.
 */
const tileOf = ({ file, key, thumb }: TrayItem): AttachmentTileItem => ({
  key,
  kind: isImageAttachment(file) ? 'image' : isVideoAttachment(file) ? 'video' : 'file',
  name: file.name,
  size: attachmentSize(file),
  thumb,
})

interface Props {
  /** Opens the tray. */
  onAdd: () => void
  /** A button at the end of the files. */
  children?: ReactNode
}

/** What goes along with the next message: files, and the message that it answers. Over it stands how the last ones do. */
export function ComposerTray({ onAdd, children }: Props) {
  const { ctl } = useIm()
  const composer = useComposerDraft()
  const { files, quoteDraft: quote } = useStore(composer)
  // Stands outside the condition on `quote`, since a hook has to run on every render; without a
  // quote it gets undefined.
  const isQuoteWithdrawn = useIsWithdrawn(quote?.seq)
  const nameOf = useSenderName()
  return (
    <>
      <Preparing />
      <AttachmentShelf
        items={files.map(tileOf)}
        onRemove={({ key }) => composer.removeFile(key)}
        onClear={composer.clearFiles}
        onAdd={onAdd}
      >
        {children}
      </AttachmentShelf>
      {quote && (
        <QuotedInDraft onRemove={() => composer.setQuoteDraft()}>
          <QuotePreview ctl={ctl} quote={quote} isWithdrawn={isQuoteWithdrawn} nameOf={nameOf} />
        </QuotedInDraft>
      )}
    </>
  )
}
