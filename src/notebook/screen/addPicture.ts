import { lateWord } from '#ui/layers/lateWord.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { PicturePlace } from '../editor/document/PicturePlace.ts'
import { notebookTr } from '../notebookTr.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { uploadNoteImage } from '../pictures/notePictures.ts'
import { isSilence } from '../store/notebookRequest.ts'

const notThere = () => new Error('图片没有插入，请重新选择')

/** Stores a picture and puts it into the note that it was chosen for, whether that is still open or not. */
export const addPicture = (note: OpenNote, file: File, place: PicturePlace) =>
  note.whileAddingPicture(async () => {
    const { draft, isUnlocked } = note.snapshot()
    const tellLate = lateWord(isUnlocked ? '' : draft?.title)
    try {
      const { request, auth } = note.notebook
      const picture = await uploadNoteImage(request, file, {
        auth: auth(),
        mayKeep: note.mayKeepPictures,
      })
      const add = (markdown: string) => place.insertInto(markdown, picture)
      if (!place.insert(picture) && !(await note.addLate(add))) throw notThere()
      if (note.isOpen) showToast(notebookTr('图片已插入'))
    } catch (error) {
      // The relay may soon answer again; the picture is still missing then.
      const failure = isSilence(error) ? notThere() : error
      if (note.isOpen) note.fail(failure)
      else tellLate(failure)
    } finally {
      note.awaitedPictures.delete(place)
    }
  })
