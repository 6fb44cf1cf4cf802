/*
 * Draws a note as a card that can be swiped for its actions, either in two short lines or in full
 * with picture, folder and tags. Nearly everything depends on whether the note has a readable
 * page: without one the card shows fixed texts and a lock, and removing is the only action
 * offered. Opening, pinning, moving and removing all go through the desk. The card keeps no state
 * of its own, but it follows the desk's pages to know whether its note is the open one.
 */
import { useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { HighlightMatch } from '#ui/texts/HighlightMatch.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteInboxTag, sourceTagLabel, userTags } from '../notes/folders.ts'
import { type NotebookNote, type NotebookPage, pageOf } from '../notes/note.ts'
import { firstNoteImage, noteExcerpt, noteTitle } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { inboxIcons } from '../screen/NotePlace.tsx'
import styles from './NoteCard.module.css'
import { NoteCardThumb } from './NoteCardThumb.tsx'
import { NoteDate } from './NoteDate.tsx'
import { type CardAction, SwipeCard } from './SwipeCard.tsx'

interface Props {
  desk: NotebookDesk
  note: NotebookNote
  /** In two lines, as it stands among folders; there it can be dragged into another one. */
  compact?: boolean
  /** What was searched for. */
  query?: string
  showInboxBadge?: boolean
  /** Offers to put a note of an inbox into a folder. */
  canMove?: boolean
}

/** One note of a list. */
export function NoteCard({ desk, note, compact = false, query = '', showInboxBadge, canMove }: Props) {
  const tr = useNotebookTr()
  // Only the last of the open pages counts. The selector gives a boolean, so what the card takes
  // from the store changes just when its own note becomes current or stops being so.
  const isCurrent = useStore(desk.pages, ({ open }) => open.at(-1)?.id === note.id)
  const page = pageOf(note)
  const title = page ? noteTitle(page, tr('无标题笔记')) : tr('已加密笔记')
  const excerpt = page ? noteExcerpt(page.markdown, page.title) : tr('端到端密码保护')
  // One leading # is taken off, because a search for "#work" should mark "work" in the title and
  // excerpt, where the sign needn't stand.
  const searched = query.trim().replace(/^#/, '')
  // False or undefined when the card is compact or the note has no readable page; no picture is
  // looked for then.
  const picture = !compact && page && firstNoteImage(page.markdown)
  const texts = {
    title: <HighlightMatch text={title} query={searched} />,
    excerpt: excerpt && <HighlightMatch text={excerpt} query={searched} />,
  }

  const move: CardAction = {
    icon: 'folderIn',
    label: tr('移入目录', 'Move'),
    longLabel: tr('移入主目录', 'Move to vault'),
    // Opens a sheet in which the folder is chosen, so the swipe alone moves nothing.
    run: () => desk.sheet.open({ kind: 'move', note }),
  }
  // Label and icon both follow the page as it is now, and so name what a press will do, not the
  // present state.
  const pinLabel = page?.pinned ? tr('取消置顶', 'Unpin') : tr('置顶', 'Pin')
  const pin: CardAction = {
    icon: page?.pinned ? 'pinOff' : 'pin',
    label: pinLabel,
    longLabel: pinLabel,
    // The result is dropped with void, so run gives nothing back to its caller.
    run: () => void desk.togglePin(note),
  }
  const remove: CardAction = {
    icon: 'trash',
    label: tr('删除', 'Delete'),
    longLabel: tr('删除笔记'),
    danger: true,
    run: () => void desk.askToRemove(note),
  }
  // Moving is offered where the list allows it and the note still has an inbox tag; a note that is
  // in no inbox gets just the other two actions.
  const isMovable = canMove && noteInboxTag(page) !== undefined
  return (
    <SwipeCard
      actions={page ? [...(isMovable ? [move] : []), pin, remove] : [remove]}
      isCurrent={isCurrent}
      onOpen={() => desk.openNote(note)}
      dragged={compact && page ? note.id : undefined}
    >
      {compact ? (
        <span className={styles.leaf} data-short={!excerpt || undefined}>
          <Icon name={page ? (page.pinned ? 'pin' : 'file') : 'lock'} size={18} full />
          <span className={styles.texts}>
            <span className={styles.line}>
              <span className={styles.name} dir="auto">
                {texts.title}
              </span>
              <NoteDate at={note.updated} />
            </span>
            {texts.excerpt && (
              <span className={styles.short} dir="auto">
                {texts.excerpt}
              </span>
            )}
          </span>
        </span>
      ) : (
        <span className={styles.note}>
          <span className={styles.texts}>
            <span className={styles.title}>
              {!page && <Icon name="lock" size={16} />}
              {page?.pinned && <Icon name="pin" size={16} />}
              <span className={styles.name} dir="auto">
                {texts.title}
              </span>
            </span>
            {texts.excerpt && (
              <span className={styles.excerpt} dir="auto">
                {texts.excerpt}
              </span>
            )}
            <span className={styles.facts}>
              <NoteDate at={note.updated} />
              {page && <PageFacts page={page} showInboxBadge={showInboxBadge} />}
              {note.mutation !== null && (
                <span
                  className={styles.unsent}
                  role="img"
                  aria-label={tr('等待同步')}
                  title={tr('等待同步')}
                />
              )}
            </span>
          </span>
          {picture && <NoteCardThumb src={picture} request={desk.notebook.request} />}
        </span>
      )}
    </SwipeCard>
  )
}

/**
 * The small facts under a full card: folder, inbox and tags, each left out when there is nothing
 * to say.
 */
function PageFacts({ page, showInboxBadge }: { page: NotebookPage; showInboxBadge?: boolean }) {
  const isEnglish = useLocale() === 'en'
  // Stays undefined unless the badge was asked for, and the source below then does too, so no
  // inbox is drawn.
  const inbox = showInboxBadge ? noteInboxTag(page) : undefined
  const source = inbox && sourceTagLabel(inbox, isEnglish)
  // Two of these are drawn and the rest counted: five tags give two names and +3.
  const tags = userTags(page.tags)
  return (
    <>
      {page.folder && (
        <span className={styles.place}>
          <Icon name="folder" size={16} />
          <span>{page.folder}</span>
        </span>
      )}
      {source && (
        <span className={styles.place}>
          <Icon name={inboxIcons[source.tone]} size={16} />
          <span>{source.label}</span>
        </span>
      )}
      {tags.slice(0, 2).map((tag) => (
        <span key={tag} className={styles.tag}>
          #{tag}
        </span>
      ))}
      {tags.length > 2 && <span>+{tags.length - 2}</span>}
    </>
  )
}
