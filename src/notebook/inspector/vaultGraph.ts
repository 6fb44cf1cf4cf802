/*
 * Chooses the notes for the graph and works out their places and lines. Links are gathered from
 * all readable notes first, because they decide which notes are shown; the limit comes after that,
 * and the lines are then matched with the nodes that remain.
 */
import { findNoteByTitle, targetsOf } from '../notes/links.ts'
import { type NotebookNote, pageOf } from '../notes/note.ts'

export interface GraphNode {
  note: NotebookNote
  x: number
  y: number
}

interface GraphEdge {
  from: GraphNode
  to: GraphNode
}

export const graphSize = 260
const center = graphSize / 2
const radius = 82
const mostLinked = 18
const mostUnlinked = 12

/** The notes that link to each other, on a circle from its top; without any, the first that there are. */
export function vaultGraph(notes: readonly NotebookNote[]): { nodes: GraphNode[]; edges: GraphEdge[] } {
  const plain = notes.filter((note) => !note.deleted && pageOf(note))
  const links = plain.flatMap((from) =>
    targetsOf(pageOf(from)!).flatMap((target) => {
      const to = findNoteByTitle(notes, target)
      return to && to !== from ? [{ from, to }] : []
    }),
  )
  const linked = new Set(links.flatMap(({ from, to }) => [from, to]))
  const shown =
    linked.size > 0
      ? plain.filter((note) => linked.has(note)).slice(0, mostLinked)
      : plain.slice(0, mostUnlinked)
  const nodes = new Map(
    shown.map((note, at): [NotebookNote, GraphNode] => {
      // The quarter turn taken off puts the first note at the top: at 0 the angle is -π/2, which
      // gives x 130 and y 130 - 82 = 48.
      const angle = (2 * Math.PI * at) / shown.length - Math.PI / 2
      const reach = shown.length > 1 ? radius : 0
      return [note, { note, x: center + reach * Math.cos(angle), y: center + reach * Math.sin(angle) }]
    }),
  )
  const edges = links.flatMap((link) => {
    const [from, to] = [nodes.get(link.from), nodes.get(link.to)]
    // A link whose other end was cut off by the limit or has no node gets no line.
    return from && to ? [{ from, to }] : []
  })
  return { nodes: [...nodes.values()], edges }
}
