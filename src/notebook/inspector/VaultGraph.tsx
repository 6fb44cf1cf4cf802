/*
 * Draws the notes as buttons on a square, with the lines between them in an SVG beneath. Places
 * come from vaultGraph in units of graphSize: the SVG uses them directly through its viewBox, the
 * buttons as percentages, so both stay aligned at any size of a square figure. Lines that touch
 * the open note are marked as current.
 */
import type { CSSProperties } from 'react'
import { useNotebookTr } from '../notebookTr.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'
import { noteTitle } from '../notes/texts.ts'
import { NothingYet } from './NothingYet.tsx'
import styles from './VaultGraph.module.css'
import { type GraphNode, graphSize, vaultGraph } from './vaultGraph.ts'

interface Props {
  notes: readonly NotebookNote[]
  /** The open note. */
  current: string
  onOpen: (note: NotebookNote) => void
}

const longestName = 10
/**
 * Turns a place in graph units into a percentage of the figure: 130 of 260 gives 50%.
 */
const share = (length: number) => `${(length / graphSize) * 100}%`

/** Which notes link to which. */
export function VaultGraph({ notes, current, onOpen }: Props) {
  const tr = useNotebookTr()
  const { nodes, edges } = vaultGraph(notes)
  if (nodes.length === 0) {
    return (
      <NothingYet title={tr('知识图谱为空')} text={tr('创建笔记并用 [[标题]] 相互连接后即可形成图谱。')} />
    )
  }
  const isCurrent = ({ note }: GraphNode) => note.id === current
  return (
    <figure aria-label={tr('全局知识图谱')} className={styles.graph}>
      <svg viewBox={`0 0 ${graphSize} ${graphSize}`} aria-hidden="true">
        {edges.map(({ from, to }) => (
          <line
            key={`${from.note.id} ${to.note.id}`}
            x1={from.x}
            y1={from.y}
            x2={to.x}
            y2={to.y}
            data-current={isCurrent(from) || isCurrent(to) || undefined}
          />
        ))}
      </svg>
      {nodes.map((node) => {
        // The page is certain to be there, since vaultGraph drops notes without one before it
        // makes nodes. The full title goes into the tooltip, as the label is cut after longestName
        // characters.
        const title = noteTitle(pageOf(node.note)!, tr('无标题'))
        return (
          <button
            key={node.note.id}
            type="button"
            className={styles.node}
            aria-current={isCurrent(node) || undefined}
            data-above={node.y < graphSize / 2 - 10 || undefined}
            title={title}
            style={{ left: share(node.x), top: share(node.y) } as CSSProperties}
            onClick={() => onOpen(node.note)}
          >
            <span>{[...title].slice(0, longestName).join('')}</span>
          </button>
        )
      })}
    </figure>
  )
}
