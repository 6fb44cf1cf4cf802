import { useEffect, useState } from 'react'
import { parseAttachmentRef } from '../notes/links.ts'
import { loadNoteAttachment } from '../pictures/notePictures.ts'
import type { NotebookRequest } from '../store/notebookRequest.ts'

/** The address of a picture that was stored with a note, as soon as it is there. */
export function useNotePicture(src: string, request: NotebookRequest) {
  const id = parseAttachmentRef(src)
  const [picture, setPicture] = useState<{ id: string; address: string }>()
  useEffect(() => {
    if (!id) return
    let isWanted = true
    loadNoteAttachment(request, id).then(
      (address) => isWanted && setPicture({ id, address }),
      () => {},
    )
    return () => {
      isWanted = false
    }
  }, [id, request])
  return picture && picture.id === id ? picture.address : undefined
}
