import type { Nodes } from 'mdast'
import { lastSegment } from '#shared/files/paths.ts'
import { BlockSplitter } from './parsing/BlockSplitter.ts'
import { listPieces } from './parsing/longLists.ts'
import { parseReply } from './parsing/parse.ts'

const absolutePath = /^(?:\/(?!\/)|[\\~]|\.{1,2}[/\\]|[a-z]:(?:[/\\]|%5c)|file:)/i
/** Such as that of an editor, which names no host. */
const localAddress = /^[a-z][\w+.-]+:\/(?:(?!\/)|\/(?:file)?\/)/i
/** A file in a folder; "example.com/a.html" is none. */
const relativePath = /^(?!(?:[a-z\d-]+\.)+[a-z]{2,}\/)[^:/?#\\]+[/\\][^?#]*\.\w{1,8}$/i

/** Whether an address leads into the folders of a computer. */
export const isComputerPath = (url: string) =>
  [absolutePath, localAddress, relativePath].some((pattern) => pattern.test(url))

/** A reply as it is sent on to people: of links and pictures that lie on the computer they get the words alone. */
export function replyForPeople(given: string): string {
  if (!/\]\(|\]:|<[a-z][\w+.-]*:/i.test(given)) return given
  const text = given.replace(/\r\n?/g, '\n')
  let shown = ''
  let from = 0
  for (const block of new BlockSplitter().split(text).flat())
    for (const piece of listPieces(block)) {
      const start = text.indexOf(piece, from)
      shown += text.slice(from, start) + written(parseReply(piece).children, piece, 0, piece.length)
      from = start + piece.length
    }
  shown += text.slice(from)
  return shown === text ? given : shown
}

/** A part of the source; what the parser has found in it by itself has no place there. */
function written(nodes: readonly Nodes[], source: string, start: number, end: number): string {
  let text = ''
  let from = start
  for (const node of nodes) {
    const { start, end } = node.position ?? {}
    if (start?.offset === undefined || end?.offset === undefined) continue
    text += source.slice(from, start.offset) + nodeForPeople(node, source, start.offset, end.offset)
    from = end.offset
  }
  return text + source.slice(from, end)
}

function nodeForPeople(node: Nodes, source: string, start: number, end: number): string {
  const children: readonly Nodes[] = 'children' in node ? node.children : []
  if (!('url' in node && isComputerPath(node.url))) {
    return children.length > 0 ? written(children, source, start, end) : source.slice(start, end)
  }
  if (node.type === 'definition') return ''
  const first = children[0]?.position?.start.offset
  const last = children.at(-1)?.position?.end.offset
  const words =
    node.type === 'image' ? node.alt : first !== undefined && written(children, source, first, last ?? first)
  // Some links have their address for a name.
  const isNamed = words && words !== node.url && !absolutePath.test(words)
  return isNamed ? words : decoded(lastSegment(words || node.url))
}

function decoded(name: string) {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
