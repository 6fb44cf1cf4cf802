/*
 * Shows facts about the open note and what can be done with it. The tabs lead to other parts of
 * the inspector through onTab, while the rows below close the menu and then act through the desk,
 * the note's file functions or the source switch. Where the desk is given undefined for a note,
 * the open one is meant.
 */
import { fillPlaceholders, useLocale } from '#i18n/locale.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import { NoteDate } from '../list/NoteDate.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import { noteInboxTag, sourceTagLabel, userTags } from '../notes/folders.ts'
import { noteWordCount } from '../notes/texts.ts'
import { copyMarkdown, exportMarkdownFile } from '../open/noteFile.ts'
import type { InspectorTab, NoteInspectorProps } from '../screen/places.ts'
import { useBetweenKeys } from '../screen/useBetweenKeys.ts'
import styles from './inspector.module.css'

export function InspectorMenu(props: NoteInspectorProps) {
  const { desk, note, onTab, onClose, isSource, onToggleSource } = props
  const tr = useNotebookTr()
  const isEnglish = useLocale() === 'en'
  // stored is missing while there is no stored copy; the line of facts then says that the note
  // isn't synced yet instead of giving a date.
  const { draft, stored, isUnlocked } = useStore(note)
  const words = noteWordCount(useBetweenKeys(draft?.markdown ?? ''))
  // Stands after the hooks, which React needs in the same order on each render. Without a draft
  // there is nothing to count or to act on.
  if (!draft) return null
  const inbox = noteInboxTag(draft)
  // An inbox goes before the folder. A note in no inbox shows its folder, and with an empty one
  // the name of the root.
  const place = inbox ? sourceTagLabel(inbox, isEnglish).label : draft.folder || tr('根目录', 'Root')
  const tags = userTags(draft.tags).length
  const tabs: readonly [InspectorTab, IconName, string][] = [
    ['outline', 'outline', tr('目录', 'Outline')],
    ['links', 'graph', tr('双链图谱')],
    ['history', 'history', tr('历史版本', 'History')],
    ['lock', 'lock', isUnlocked ? tr('锁定设置') : tr('加密加锁')],
  ]
  /** Each of them also closes what it stands in. */
  const row = (icon: IconName, title: string, run: () => unknown, value?: string) => (
    <Row
      icon={icon}
      title={title}
      value={value}
      danger={icon === 'trash'}
      leads="nowhere"
      onClick={() => {
        // Closing comes first, so a sheet that run opens is asked for after the menu was told to
        // go. The result of run is dropped, so an action has to report its own failure.
        onClose()
        void run()
      }}
    />
  )
  return (
    <>
      <p className={styles.facts}>
        {stored ? <NoteDate at={stored.updated} /> : tr('尚未同步')} · {counted(words, tr('字', 'words'))}
      </p>
      <div className={styles.tabs}>
        {tabs.map(([tab, icon, label]) => (
          <button key={tab} type="button" className={styles.tab} onClick={() => onTab(tab)}>
            <Icon name={icon} size={20} full />
            {label}
          </button>
        ))}
      </div>
      <div className={styles.well}>
        {row(
          draft.pinned ? 'pinOff' : 'pin',
          draft.pinned ? tr('取消置顶', 'Unpin note') : tr('置顶笔记'),
          () => desk.togglePin(undefined),
        )}
        {row(
          'folderIn',
          inbox ? tr('移入个人目录') : tr('移动笔记位置'),
          () => desk.sheet.open({ kind: 'move', note: undefined }),
          place,
        )}
        {row(
          'tag',
          tr('管理标签'),
          () => desk.sheet.open({ kind: 'tags' }),
          tags > 0 ? fillPlaceholders(tr('{n} 个', '{n}'), { n: tags }) : tr('无'),
        )}
        {row('source', isSource ? tr('切回所见即所得编辑') : tr('查看 / 编辑 Markdown 源码'), onToggleSource)}
        {row('copy', tr('复制 Markdown'), () => copyMarkdown(note))}
        {row('download', tr('导出 .md 文件'), () => exportMarkdownFile(note))}
        {row('trash', tr('删除笔记'), () => desk.askToRemove(undefined))}
      </div>
    </>
  )
}
