/*
 * Checks the geometry and the choice of notes in both link drawings, and that a note isn't its own
 * backlink. The notes are made by a helper that uses the title as the id, so expected results can
 * be read as titles.
 */
import { expect, test } from 'vitest'
import { backlinksOf } from '../notes/links.ts'
import { type NotebookNote, newNotebookPage } from '../notes/note.ts'
import { linkDiagram } from './linkDiagram.ts'
import { vaultGraph } from './vaultGraph.ts'

const note = (title: string, ...targets: string[]): NotebookNote => ({
  id: title,
  version: 1,
  updated: 1,
  mutation: null,
  content: {
    document: {
      page: { ...newNotebookPage(title), markdown: targets.map((target) => `[[${target}]]`).join(' ') },
      history: [],
    },
  },
})

test('the shorter side of the diagram is centred', () => {
  // Three rows of 52 make 156. The single note on the right stands at (0 + (3 - 1 + 1) / 2) * 52 =
  // 78, level with the middle one on the left.
  expect(linkDiagram(3, 1)).toEqual({ height: 156, left: [26, 78, 130], right: [78] })
})

test('the graph has those that are linked, the first eighteen, and no line to the others', () => {
  // Each note links to the next and the last to the first. Of the 20, n0 to n17 are kept, which
  // leaves the 17 lines from n0 to n1 up to n16 to n17; those of n17 and n19 lose an end.
  const ring = Array.from({ length: 20 }, (_, at) => note(`n${at}`, `n${(at + 1) % 20}`, 'nowhere'))
  const { nodes, edges } = vaultGraph([note('alone'), ...ring])
  expect(nodes.map((node) => node.note.id)).toEqual(ring.slice(0, 18).map(({ id }) => id))
  expect(edges).toHaveLength(17)
  expect(nodes[0]).toMatchObject({ x: 130, y: 48 })
})

test('without links the first notes stand there, and a single one in the middle', () => {
  const many = Array.from({ length: 14 }, (_, at) => note(`n${at}`))
  expect(vaultGraph(many).nodes).toHaveLength(12)
  expect(vaultGraph(many.slice(0, 1)).nodes).toMatchObject([{ x: 130, y: 130 }])
})

test('a locked note leads nowhere, and no note leads to itself', () => {
  // Has a cipher in place of a document, so there is no page to read links from.
  const locked: NotebookNote = { ...note('locked'), content: { cipher: { salt: '', iv: '', data: '' } } }
  const notes = [locked, note('plan', 'plan', 'talk'), note('talk', 'locked')]
  const { nodes, edges } = vaultGraph(notes)
  expect(nodes.map((node) => node.note.id)).toEqual(['plan', 'talk'])
  expect(edges.map(({ from, to }) => [from.note.id, to.note.id])).toEqual([['plan', 'talk']])
  expect(backlinksOf(notes, 'plan', 'plan')).toEqual([])
})
