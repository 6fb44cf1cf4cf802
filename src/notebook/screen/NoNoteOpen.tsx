/*
 * Fills the pane with a button for a new note and a short list of shortcuts.
 */
import { Button } from '#ui/kit/Button.tsx'
import { useNotebookTr } from '../notebookTr.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import styles from './NoNoteOpen.module.css'

/** Stands beside the list while no note is open. */
export function NoNoteOpen({ desk }: { desk: NotebookDesk }) {
  const tr = useNotebookTr()
  // Only shown here, not bound to any action. The first entry of each pair is also the React key,
  // so it has to differ from the others.
  const hints = [
    ['⌘K', tr('快速搜索')],
    ['/', tr('插入模块')],
    ['[[', tr('双向链接')],
  ]
  return (
    <div className={styles.pane}>
      <h2>{tr('未打开笔记')}</h2>
      <p>{tr('从左侧选择一篇笔记，或新建空白笔记。支持 / 斜杠命令、[[双链]]、图谱与端到端加密。')}</p>
      <Button kind="primary" icon="squarePencil" onClick={() => desk.newNote()}>
        {tr('写一篇笔记')}
      </Button>
      <dl>
        {hints.map(([keys, what]) => (
          <div key={keys}>
            <dt>{keys}</dt>
            <dd>{what}</dd>
          </div>
        ))}
      </dl>
    </div>
  )
}
