/*
 * Offers four ways to add files to a `StagedAttachments`: the gallery, the file chooser, dropping
 * and pasting. The component draws the two buttons, and `fileTarget` gives the handlers for the
 * element in which somebody writes. All four end in the same store, which checks the limits and
 * tells of problems.
 */
import type { ClipboardEvent, DragEvent } from 'react'
import { takePastedFiles } from '#composer/attachments/takeFiles.ts'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { StagedAttachments } from './StagedAttachments.ts'

interface Props {
  files: StagedAttachments
  disabled: boolean
  galleryLabel?: string
}

/** Two buttons that add photos, videos and files to what is being written. */
export function AttachmentTools({ files, disabled, galleryLabel }: Props) {
  const tr = useWorkbenchTr()
  const isPicking = useStore(files, (view) => view.isPicking)
  const common = {
    tone: 'dim',
    disabled: disabled || isPicking,
    onMouseDown: preventButtonFocusSteal,
  } as const
  return (
    <>
      <IconButton
        {...common}
        icon="image"
        label={galleryLabel ?? tr('相册（图片/视频）')}
        onClick={() => void files.pick()}
      />
      <IconButton
        {...common}
        icon="paperclip"
        label={tr('添加附件')}
        onClick={() => void chooseFiles({ multiple: true }).then(files.add)}
      />
    </>
  )
}

/** For the element into which files may be pasted and dropped. */
export function fileTarget(files: StagedAttachments, disabled: boolean) {
  return {
    onDragOver(event: DragEvent) {
      // A browser allows a drop only where `dragover` was prevented. While dragging, the files
      // themselves can't be read yet, so their type is asked for.
      if (!disabled && event.dataTransfer.types.includes('Files')) event.preventDefault()
    },
    onDrop(event: DragEvent) {
      const given = [...event.dataTransfer.files]
      // A drop without files, such as selected text, is left to the browser.
      if (disabled || given.length === 0) return
      event.preventDefault()
      files.add(given)
    },
    // When disabled, `||` stops before the clipboard is touched.
    onPaste: (event: ClipboardEvent) => disabled || files.add(takePastedFiles(event)),
  }
}
