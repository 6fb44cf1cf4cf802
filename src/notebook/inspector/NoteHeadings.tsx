/*
 * Lists the headings of the open note's draft as buttons, worked out anew from its Markdown as
 * that changes. A tap reports only the heading's position in the list, and without headings a hint
 * takes its place.
 */
import type { CSSProperties } from 'react'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { noteOutline } from '../notes/links.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { useBetweenKeys } from '../screen/useBetweenKeys.ts'
import styles from './inspector.module.css'
import { NothingYet } from './NothingYet.tsx'

/** The headings of the open note; a tap leads there. */
export function NoteHeadings({ note, onJump }: { note: OpenNote; onJump: (heading: number) => void }) {
  const tr = useNotebookTr()
  const markdown = useBetweenKeys(useStore(note, ({ draft }) => draft?.markdown ?? ''))
  const headings = noteOutline(markdown).headingItems
  if (headings.length === 0) {
    return (
      <NothingYet title={tr('暂无标题目录')} text={tr('输入 # 或 / 添加标题后，这里会自动生成跳转目录。')} />
    )
  }
  // A heading is set in by its level less one: H1 gives 0 and H3 gives 2. onJump gets an index
  // from 0, so its receiver has to count headings in the same order as noteOutline.
  return (
    <div className={styles.well}>
      {headings.map(({ level, text }, at) => (
        <button
          // biome-ignore lint/suspicious/noArrayIndexKey: headings have no name of their own
          key={at}
          type="button"
          className={styles.heading}
          style={{ '--inside': level - 1 } as CSSProperties}
          onClick={() => onJump(at)}
        >
          <small>H{level}</small>
          <span>{text}</span>
        </button>
      ))}
    </div>
  )
}
