/*
 * Chooses and draws what stands below the search field and tabs. NoteList first deals with a
 * notebook that nothing is known about yet, then with an active filter, and only then with the
 * chosen tab, so the order of its returns decides which view wins. Results, Recent and Tags each
 * read notes from the notebook store and hand their rows to LongCards, while the folder view goes
 * to NotebookFolderTree. Taps go back through the desk, whose changed list choice draws this anew.
 */
import type { RefObject } from 'react'
import { fillPlaceholders, useLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { NotebookFolderTree } from '../folders/NotebookFolderTree.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { type NoteListGroup, noteListGroup } from '../notes/dates.ts'
import { isSourceTag, sourceTagLabel, tagCounts } from '../notes/folders.ts'
import type { NotebookNote } from '../notes/note.ts'
import { firstChoice, isFiltered, noFilters } from '../open/ListChoice.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import { inboxIcons } from '../screen/NotePlace.tsx'
import { LongCards } from './LongCards.tsx'
import { NoteCard } from './NoteCard.tsx'
import styles from './NoteList.module.css'
import { NothingHere } from './NothingHere.tsx'
import { isNothingKnown, resultList, vaultNotes } from './noteLists.ts'

interface Props {
  desk: NotebookDesk
  /**
   * The section element of NoteListPane, null until that is mounted; it is only passed on to the
   * long lists here.
   */
  scroller: RefObject<HTMLElement | null>
  /** The open note takes nothing meanwhile, so that no other can be begun. */
  isBusy: boolean
}

/**
 * Given to LongCards as the usual height of a note row, in Results and Recent alike; rows of tags
 * have their own below.
 */
const cardHeight = () => 110
const tagHeight = () => 52

/** What the chosen tab, inbox, tag or search has. */
export function NoteList({ desk, scroller, isBusy }: Props) {
  const tr = useNotebookTr()
  const { loaded, notes, folders } = useStore(desk.notebook)
  const error = useStore(desk.notebook, ({ sync }) => sync.error)
  const isUnknown = useStore(desk.notebook, isNothingKnown)
  const list = useStore(desk, ({ list }) => list)
  const { tab, sort, collapsed } = list
  // An error takes the whole place only while there is neither a note nor a folder. With anything
  // to show, the list stays and the error is left to SyncButton.
  if (isUnknown && error)
    return <ErrorState scene="message" message={tr(error)} onRetry={() => void desk.notebook.retry()} />
  // Nothing is drawn until the notebook is loaded; after that the skeleton stands in while the
  // sync status is still idle or offline.
  if (isUnknown) return loaded ? <ConversationSkeleton /> : null
  // Stands before the tabs, so a filter replaces whichever tab is chosen.
  if (isFiltered(list)) return <Results desk={desk} scroller={scroller} />
  // Shared by the empty states of the recent tab and of the folder tree.
  const toNewFolder = {
    label: tr('新建文件夹'),
    disabled: isBusy,
    onClick: () => desk.sheet.open({ kind: 'newFolder' }),
  }
  if (tab === 'tags') return <Tags desk={desk} scroller={scroller} />
  // Notes that lie in an inbox don't count here: a notebook with nothing else still gets the empty
  // state under the recent tab.
  const vault = vaultNotes(notes)
  if (tab === 'recent') {
    return vault.length > 0 ? (
      <Recent desk={desk} scroller={scroller} />
    ) : (
      <NothingHere
        title={tr('还没有个人笔记')}
        text={tr('笔记可以直接裸放在根目录，也可以建文件夹多层整理。')}
        actions={[{ label: tr('新建笔记'), disabled: isBusy, onClick: () => desk.newNote() }, toNewFolder]}
      />
    )
  }
  // A folder without notes is enough for the tree, so that a folder just made can be seen.
  return vault.length + folders.length > 0 ? (
    <NotebookFolderTree
      desk={desk}
      notes={vault}
      folders={folders}
      sort={sort}
      collapsed={collapsed}
      scroller={scroller}
    />
  ) : (
    <NothingHere
      title={tr('开始建立你的知识库')}
      text={tr('自由组织：既可以建立多层文件夹，也可以把随手记直接裸放在外层。')}
      actions={[{ label: tr('写第一篇笔记'), disabled: isBusy, onClick: () => desk.newNote() }, toNewFolder]}
    />
  )
}

type ListProps = Pick<Props, 'desk' | 'scroller'>

const idOf = ({ id }: NotebookNote) => id

function Results({ desk, scroller }: ListProps) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  /** A new phone gets its notes page by page. */
  const isFirstSync = useStore(desk.notebook, ({ sync }) => sync.status === 'idle' && !sync.error)
  const list = useStore(desk, ({ list }) => list)
  const { source, tag, query } = list
  // Runs on each render, but sortedNotes keeps the sorted list for as long as the notes array is
  // the same, so typing only filters again.
  const results = resultList(notes, list, isEnglish)
  // Undefined without a source. Where both a source and a tag are set, the heading names the
  // inbox, though both narrow the results.
  const inbox = source && sourceTagLabel(source, isEnglish)
  return (
    <>
      {(inbox || tag !== undefined) && (
        <div className={styles.filter}>
          {inbox && <Icon name={inboxIcons[inbox.tone]} size={18} full />}
          <h2>
            {inbox?.label ?? `#${tag}`} ({results.length})
          </h2>
          <button type="button" onClick={() => desk.choose({ source: undefined, tag: undefined })}>
            {tr('返回目录')}
          </button>
        </div>
      )}
      {results.length > 0 ? (
        <LongCards
          parts={[{ key: 'results', rows: results }]}
          searched={query}
          keyOf={idOf}
          scroller={scroller}
          usualHeight={cardHeight}
          render={(note) => (
            <NoteCard
              desk={desk}
              note={note}
              query={query}
              showInboxBadge={query.trim() !== '' && !source}
              canMove
            />
          )}
        />
      ) : isFirstSync ? (
        <ConversationSkeleton />
      ) : (
        <NothingHere
          title={
            inbox ? fillPlaceholders(tr('「{name}」暂无笔记'), { name: inbox.label }) : tr('暂无相关笔记')
          }
          text={
            inbox
              ? tr('在聊天、AI 回复或浏览器里右键「保存到 Pemberlo 笔记」即可自动收纳到这里，不影响主目录。')
              : tr('换个关键词试试，或直接新建一篇笔记。')
          }
          actions={[{ label: tr('返回主目录'), onClick: () => desk.choose(noFilters) }]}
        />
      )}
    </>
  )
}

/**
 * The order of the sections on screen. The type doesn't ask for completeness: a group left out
 * here would have its notes collected below but never drawn.
 */
const groups: readonly NoteListGroup[] = ['pinned', 'today', 'yesterday', 'week', 'earlier']

function Recent({ desk, scroller }: ListProps) {
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  const sort = useStore(desk, ({ list }) => list.sort)
  const now = useNow(60_000)
  const titles: Record<NoteListGroup, string> = {
    pinned: tr('置顶', 'Pinned'),
    today: tr('今天', 'Today'),
    yesterday: tr('昨天', 'Yesterday'),
    week: tr('近 7 天'),
    earlier: tr('更早'),
  }
  // Made anew on each render, because the loop below pushes into these arrays.
  const rows: Record<NoteListGroup, NotebookNote[]> = {
    pinned: [],
    today: [],
    yesterday: [],
    week: [],
    earlier: [],
  }
  // Only the sort order is taken from the desk; firstChoice sets no filter, so this gives the
  // notes outside the inboxes. Pushing them in turn keeps that order within each group.
  for (const note of resultList(notes, { ...firstChoice, sort }, isEnglish)) {
    rows[noteListGroup(note, now)].push(note)
  }
  // Goes by the groups array, not by the order of the notes. Groups without rows are dropped
  // below, so no title stands over nothing.
  const parts = groups.map((group) => ({ key: group, title: titles[group], rows: rows[group] }))
  return (
    <LongCards
      parts={parts.filter(({ rows }) => rows.length > 0)}
      keyOf={idOf}
      scroller={scroller}
      usualHeight={cardHeight}
      render={(note) => <NoteCard desk={desk} note={note} />}
    />
  )
}

function Tags({ desk, scroller }: ListProps) {
  const tr = useNotebookTr()
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  // Counted over all notes, those in inboxes too, but the tags that mark an inbox are left out.
  const tags = tagCounts(notes).filter(({ tag }) => !isSourceTag(tag))
  if (tags.length === 0) {
    return (
      <NothingHere
        title={tr('还没有自定义标签')}
        text={tr('在笔记标题下方添加 #标签，就能跨文件夹快速归类检索。')}
      />
    )
  }
  return (
    <LongCards
      parts={[{ key: 'tags', rows: tags }]}
      keyOf={({ tag }) => tag}
      scroller={scroller}
      usualHeight={tagHeight}
      render={({ tag, count }) => (
        <div className={styles.tag}>
          <Row icon="tag" title={tag} value={count} leads="nowhere" onClick={() => desk.choose({ tag })} />
        </div>
      )}
    />
  )
}
