/*
 * Shows the links of the open note in one of two views, with a switch between them that is kept in
 * local state and starts at the near one. The near view reads the draft, so that links count as
 * they stand in the text being written, and looks their titles up among the notebook's notes. The
 * wide view draws the notes of the whole notebook. A choice in either closes the inspector through
 * onClose and then goes to the desk.
 */
import { useState } from 'react'
import { Row } from '#ui/kit/Row.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useStore } from '#ui/useStore.ts'
import { useNotebookTr } from '../notebookTr.ts'
import { backlinksOf, findNoteByTitle, noteLinkTargets } from '../notes/links.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'
import { noteExcerpt, noteTitle } from '../notes/texts.ts'
import type { NotebookDesk } from '../open/NotebookDesk.ts'
import type { OpenNote } from '../open/OpenNote.ts'
import { useBetweenKeys } from '../screen/useBetweenKeys.ts'
import styles from './inspector.module.css'
import { LinkDiagram } from './LinkDiagram.tsx'
import { NothingYet } from './NothingYet.tsx'
import { VaultGraph } from './VaultGraph.tsx'

interface Props {
  desk: NotebookDesk
  note: OpenNote
  onClose: () => void
}

/** What leads to the open note and away from it, or which notes of all link to each other. */
export function NoteLinksPanel({ desk, note, onClose }: Props) {
  const tr = useNotebookTr()
  const notes = useStore(desk.notebook, ({ notes }) => notes)
  const [view, setView] = useState<'local' | 'vault'>('local')
  function open(other: NotebookNote) {
    onClose()
    desk.openNote(other)
  }
  // Takes a title and not a note, because it serves links for which no note was found; where a
  // note is known, open is used.
  function visit(title: string) {
    onClose()
    desk.visitTitle(title)
  }
  return (
    <>
      <Segments
        label={tr('双向链接与图谱')}
        value={view}
        options={[
          { value: 'local', label: tr('局部双链') },
          { value: 'vault', label: tr('全局图谱') },
        ]}
        onChange={setView}
      />
      {view === 'local' ? (
        <LocalLinks note={note} notes={notes} onOpen={open} onVisit={visit} />
      ) : (
        <VaultGraph notes={notes} current={note.id} onOpen={open} />
      )}
    </>
  )
}

interface LocalProps {
  note: OpenNote
  notes: readonly NotebookNote[]
  onOpen: (note: NotebookNote) => void
  onVisit: (title: string) => void
}

function LocalLinks({ note, notes, onOpen, onVisit }: LocalProps) {
  const tr = useNotebookTr()
  const draft = useBetweenKeys(useStore(note, ({ draft }) => draft))
  const isStored = useStore(note, ({ stored }) => stored !== undefined)
  // This return has to stay below the three hooks, as React needs the same hooks in the same order
  // on every render.
  if (!draft) return null
  // A note without a stored record gets an empty list here, and its own links are still shown.
  const backlinks = isStored ? backlinksOf(notes, note.id, draft.title) : []
  // Keeps each linked title even when no note bears it. With links to "plan" and "talk" and only
  // "plan" written, there are two targets, and the one for "talk" has note undefined.
  const targets = noteLinkTargets(draft.markdown).map((title) => ({
    title,
    note: findNoteByTitle(notes, title),
  }))
  if (backlinks.length + targets.length === 0) {
    return (
      <NothingYet
        title={tr('暂无双向链接')}
        text={tr('在正文输入 [[ 即可关联其他笔记，建立你的知识网络。')}
      />
    )
  }
  // An undefined note becomes an empty array, which flatMap drops, so the diagram gets existing
  // notes alone while the list below still has every target.
  const found = targets.flatMap(({ note }) => note ?? [])
  const excerptOf = (other: NotebookNote) => {
    // Without a readable page the excerpt is an empty string. The rows of outgoing links put their
    // own hint in the place of an empty one.
    const page = pageOf(other)
    return page ? noteExcerpt(page.markdown, page.title) : ''
  }
  const line = (text: string) => <span className={styles.one}>{text}</span>
  return (
    <>
      {backlinks.length + found.length > 0 && (
        <LinkDiagram title={draft.title.trim()} backlinks={backlinks} outgoing={found} onOpen={onOpen} />
      )}
      {backlinks.length > 0 && (
        <section className={styles.list}>
          <h3>
            {tr('反向链接')} ({backlinks.length})
          </h3>
          <div className={styles.well}>
            {backlinks.map((other) => (
              <Row
                key={other.id}
                title={line(noteTitle(pageOf(other)!, tr('无标题')))}
                note={line(excerptOf(other))}
                leads="nowhere"
                onClick={() => onOpen(other)}
              />
            ))}
          </div>
        </section>
      )}
      {targets.length > 0 && (
        <section className={styles.list}>
          <h3>
            {tr('本篇引用')} ({targets.length})
          </h3>
          <div className={styles.well}>
            {targets.map(({ title, note: other }) => (
              <Row
                key={title}
                title={line(title)}
                note={line(other ? excerptOf(other) || tr('点击跳转') : tr('尚未创建 · 点击新建'))}
                leads="nowhere"
                onClick={() => (other ? onOpen(other) : onVisit(title))}
              />
            ))}
          </div>
        </section>
      )}
    </>
  )
}
