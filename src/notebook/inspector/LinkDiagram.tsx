/*
 * Draws links as curves between two columns of buttons and the open note's title in the middle.
 * linkDiagram gives the height and one y for each note, matched to the notes by position, and both
 * the curves and the buttons use these numbers.
 */
import { useNotebookTr } from '../notebookTr.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import styles from './inspector.module.css'
import { linkDiagram } from './linkDiagram.ts'

interface Props {
  /** Of the open note, as it is being written. */
  title: string
  backlinks: readonly NotebookNote[]
  outgoing: readonly NotebookNote[]
  onOpen: (note: NotebookNote) => void
}

/** The open note between those that lead to it and those that it leads to. */
export function LinkDiagram({ title, backlinks, outgoing, onOpen }: Props) {
  const tr = useNotebookTr()
  const { height, left, right } = linkDiagram(backlinks.length, outgoing.length)
  const middle = height / 2
  // With a height of 100, curve(24, 20) gives M24 20C50 20 50 50 50 50: it leaves the side level
  // and bends into the middle.
  const curve = (x: number, y: number) => `M${x} ${y}C50 ${y} 50 ${middle} 50 ${middle}`
  // Counts on a readable page for each note in both lists, so a locked note must not be passed in.
  const titleOf = (note: NotebookNote) => noteTitle(pageOf(note)!, tr('无标题'))
  // The drawing is 100 units wide however wide the box is, so x works as a percentage, while y
  // matches the pixels used for the buttons.
  return (
    <div className={styles.diagram} style={{ height }}>
      <svg viewBox={`0 0 100 ${height}`} preserveAspectRatio="none" aria-hidden="true">
        {[...left.map((y) => curve(24, y)), ...right.map((y) => curve(76, y))].map((path) => (
          <path key={path} d={path} vectorEffect="non-scaling-stroke" />
        ))}
      </svg>
      {backlinks.map((note, at) => (
        <button
          key={note.id}
          type="button"
          className={styles.side}
          data-left
          style={{ top: left[at] }}
          title={titleOf(note)}
          onClick={() => onOpen(note)}
        >
          <span>{titleOf(note)}</span> →
        </button>
      ))}
      {outgoing.map((note, at) => (
        <button
          key={note.id}
          type="button"
          className={styles.side}
          style={{ top: right[at] }}
          title={titleOf(note)}
          onClick={() => onOpen(note)}
        >
          → <span>{titleOf(note)}</span>
        </button>
      ))}
      <b className={styles.middle}>
        <span>{title || tr('当前笔记')}</span>
      </b>
    </div>
  )
}
