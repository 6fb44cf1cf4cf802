/*
 * Sets how the notes are listed: by which tab, in which order and with which folders folded. All
 * of it lives in the desk's list and none in this component, so each control passes just the
 * fields it changes to desk.choose. While an inbox is chosen as the source, no tab is marked,
 * though the tab itself is remembered.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { folderPaths } from '../notes/folders.ts'
import { isFiltered, type ListChoice } from '../open/ListChoice.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import styles from './ListTabs.module.css'
import { vaultNotes } from './noteLists.ts'

/** The ways to look at the notes, and in which order. */
export function ListTabs({ desk }: { desk: NotebookDesk }) {
  const tr = useNotebookTr()
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  const explicit = useStore(desk.notebook, ({ folders }) => folders)
  const list = useStore(desk, ({ list }) => list)
  const { tab, source, tag, sort, collapsed } = list
  const vault = vaultNotes(notes)
  const folders = folderPaths(vault, explicit)
  // True only if every folder is folded. With "work" folded and "home" open the button folds both,
  // and the next press opens both. For no folders at all this is true as well, but then the button
  // isn't drawn.
  const areFolded = folders.every((path) => collapsed.has(path))
  const foldLabel = areFolded ? tr('展开全部文件夹') : tr('折叠全部文件夹')
  // Leaves the inbox that was chosen, and keeps a chosen tag only when the next tab is the one for
  // tags; elsewhere it would go on filtering the list.
  const choose = (next: ListChoice['tab']) =>
    desk.choose({ tab: next, source: undefined, tag: next === 'tags' ? tag : undefined })
  return (
    <div className={styles.tabs}>
      <div className={styles.ways}>
        <Segments<ListChoice['tab'] | ''>
          label={tr('个人笔记目录')}
          value={source === undefined ? tab : ''}
          options={[
            { value: 'tree', label: tr('目录', 'Files'), ...(vault.length > 0 && { note: vault.length }) },
            { value: 'recent', label: tr('最近', 'Recent') },
            { value: 'tags', label: tr('标签') },
          ]}
          onChange={(next) => next && choose(next)}
        />
      </div>
      {tab === 'tree' && folders.length > 0 && !isFiltered(list) && (
        <IconButton
          icon="fold"
          tone="dim"
          label={foldLabel}
          onClick={() => desk.choose({ collapsed: new Set(areFolded ? [] : folders) })}
        />
      )}
      <button
        type="button"
        className={styles.sort}
        onClick={() => desk.choose({ sort: sort === 'updated' ? 'title' : 'updated' })}
      >
        <Icon name="sort" size={16} />
        <span>{sort === 'updated' ? tr('最新', 'Recent') : tr('名称', 'Name')}</span>
      </button>
    </div>
  )
}
