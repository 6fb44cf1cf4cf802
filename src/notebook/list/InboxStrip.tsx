/*
 * Draws a button for each source tag with the number of notes that wait in that inbox. The notes
 * come from the notebook's store and the chosen source from the desk's list, so a press only tells
 * the desk, and the strip is drawn again from there. Pressing the chosen one again clears the
 * source, and any press clears the tag.
 */
import { useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { notebookSourceTags, noteInboxTag, sourceTagLabel } from '../notes/folders.ts'
import { pageOf } from '../notes/note.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { inboxIcons } from '../screen/NotePlace.tsx'
import styles from './InboxStrip.module.css'
import { isNothingKnown } from './noteLists.ts'

/** What was saved from elsewhere in the app and wasn't put away yet. */
export function InboxStrip({ desk }: { desk: NotebookDesk }) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  // Makes the buttons show a dash, so that a 0 isn't read as an empty inbox before anything is
  // known.
  const isUnknown = useStore(desk.notebook, isNothingKnown)
  const chosen = useStore(desk, ({ list }) => list.source)
  // One entry for each note, undefined for those in no inbox, so the tags below can be counted
  // without reading the pages again.
  const inboxes = notes.map((note) => noteInboxTag(pageOf(note)))
  return (
    // biome-ignore lint/a11y/useSemanticElements: no form field stands in it
    <div role="group" aria-label={tr('预制收集箱')} className={styles.strip}>
      {notebookSourceTags.map((tag) => {
        const { label, tone } = sourceTagLabel(tag, isEnglish)
        return (
          <button
            key={tag}
            type="button"
            aria-pressed={chosen === tag}
            onClick={() => desk.choose({ tag: undefined, source: chosen === tag ? undefined : tag })}
          >
            <Icon name={inboxIcons[tone]} size={18} full />
            <b>{isUnknown ? '–' : inboxes.filter((inbox) => inbox === tag).length}</b>
            <small>{label}</small>
          </button>
        )
      })}
    </div>
  )
}
