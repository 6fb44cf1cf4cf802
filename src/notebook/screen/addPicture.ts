import { showToast } from '#ui/layers/toast.ts'
import type { StoredPicture } from '../editor/editorProps.ts'
import { notebookTr } from '../notebookTr.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { failureText, type OpenNote } from '../open/OpenNote.ts'
import { uploadNoteImage } from '../pictures/notePictures.ts'
import { isSilence } from '../store/notebookRequest.ts'

/** Stores a picture for the note that it was chosen for, and says so when it couldn't be put there. */
export const addPicture = (
  desk: NotebookDesk,
  note: OpenNote,
  file: File,
  insert: (picture: StoredPicture) => boolean,
) =>
  note.whileAddingPicture(async () => {
    try {
      const { request, auth } = note.notebook
      const picture = await uploadNoteImage(request, file, {
        auth: auth(),
        mayKeep: note.mayKeepPictures,
      })
      showToast(notebookTr(insert(picture) ? '图片已插入' : '图片没有插入，请重新选择'))
    } catch (error) {
      // The relay may soon answer again; the picture is still missing then.
      const failure = isSilence(error) ? new Error('图片没有插入，请重新选择') : error
      if (desk.pages.snapshot().open.includes(note)) note.fail(failure)
      else showToast(failureText(failure))
    }
  })
