import type { ClipboardEvent, KeyboardEvent, ReactNode, RefObject } from 'react'
import { AutoGrowField } from '#composer/AutoGrowField.tsx'
import { AttachmentShelf } from '#composer/attachments/AttachmentShelf.tsx'
import type { AttachmentTileItem } from '#composer/attachments/attachmentTiles.ts'
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { pastedFiles } from '#composer/attachments/pastedFiles.ts'
import { isImageFile } from '#composer/attachments/takeFiles.ts'
import { ComposerRow } from '#composer/ComposerCard.tsx'
import { ComposerEditor } from '#composer/ComposerEditor.tsx'
import { type ComposerField, getComposerText } from '#composer/composerText.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { isSendKey, useEnterSends } from '#composer/sendMode.ts'
import { useComposition } from '#composer/useComposition.ts'
import { useLineBreak } from '#composer/useLineBreak.ts'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ComposerDraft } from '../sending/ComposerDraft.ts'
import { draftTile } from './draftTiles.ts'

interface Props {
  draft: ComposerDraft
  field: RefObject<ComposerField | null>
  placeholder: string
  /** The button that adds pictures. */
  add: { icon: IconName; label: string }
  /** So many pictures go into one message. */
  mostImages?: number
  /** Stands where the user chooses between camera and photos. */
  sourceNote?: string
  onSend: () => void
  onImages: (files: readonly File[]) => void
  onAlbum: () => void
  /** What sends and stops. */
  children: ReactNode
}

/** Where a message of words and pictures is written. */
export function PictureMessageField(props: Props) {
  const { draft, field, placeholder, add, mostImages = Number.POSITIVE_INFINITY, sourceNote } = props
  const { onSend, onImages, onAlbum, children } = props
  const { text, attachments } = useStore(draft)
  const enterSends = useEnterSends()
  const composition = useComposition()
  const adding = useOver()
  const isFull = attachments.length >= mostImages

  useLineBreak(field, true, () => {
    if (enterSends) onSend()
    return enterSends
  })
  const pressed = (event: KeyboardEvent) => {
    if (!isSendKey(enterSends, event.nativeEvent, composition.takes(event))) return
    event.preventDefault()
    onSend()
  }
  const pasted = (event: ClipboardEvent) => {
    const files = pastedFiles(event.clipboardData).filter(isImageFile)
    if (!files.length) return
    event.preventDefault()
    onImages(files)
  }
  const remove = (gone: readonly AttachmentTileItem[]) => {
    const keys = gone.map(({ key }) => key)
    draft.detach(attachments.filter((item) => keys.includes(draftTile(item).key)).map(({ image }) => image))
  }
  const tiles = attachments.map(draftTile)
  return (
    <>
      <AttachmentShelf
        items={tiles}
        onRemove={(tile) => remove([tile])}
        onClear={() => remove(tiles)}
        onAdd={() => isFull || adding.open(true)}
      />
      <ComposerRow>
        <IconButton
          icon={add.icon}
          size={22}
          label={add.label}
          aria-haspopup="dialog"
          disabled={isFull}
          onMouseDown={preventButtonFocusSteal}
          onClick={() => adding.open(true)}
        />
        <AutoGrowField value={text} textareaRef={field}>
          <ComposerEditor
            inputRef={field}
            value={text}
            placeholder={placeholder}
            attached={attachments.length > 0}
            enterKeyHint={enterSends ? 'send' : 'enter'}
            onDraft={(element) => draft.write(getComposerText(element))}
            onKeyDown={pressed}
            onPaste={pasted}
            {...composition.handlers}
          />
        </AutoGrowField>
        {children}
      </ComposerRow>
      <Opened over={adding}>
        {(_, close) => (
          <ImageSourceSheet note={sourceNote} onPhoto={onImages} onAlbum={onAlbum} close={close} />
        )}
      </Opened>
    </>
  )
}
