import type { Nodes } from 'mdast'
import { lastSegment } from '#shared/files/paths.ts'
import { BlockSplitter } from './parsing/BlockSplitter.ts'
import { listPieces } from './parsing/longLists.ts'
import { parseReply } from './parsing/parse.ts'
import { plainText } from './parsing/plainText.ts'
import { namesIn } from './parsing/targets.ts'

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
  const blocks = new BlockSplitter().split(text).flat()
  const { unused } = namesIn(blocks)
  let shown = ''
  let from = 0
  for (const block of blocks)
    for (const piece of listPieces(block)) {
      const start = text.indexOf(piece, from)
      shown += text.slice(from, start) + writerOf(piece, unused)(parseReply(piece).children, 0, piece.length)
      from = start + piece.length
    }
  shown += text.slice(from)
  return shown === text ? given : shown
}

/** Writes parts of a source; what the parser has found in it by itself has no place there. */
function writerOf(source: string, unused: ReadonlySet<string>) {
  const written = (nodes: readonly Nodes[], start: number, end: number): string => {
    let text = ''
    let from = start
    for (const node of nodes) {
      const { start, end } = node.position ?? {}
      if (start?.offset === undefined || end?.offset === undefined) continue
      text += source.slice(from, start.offset) + forPeople(node, start.offset, end.offset)
      from = end.offset
    }
    return text + source.slice(from, end)
  }

  function forPeople(node: Nodes, start: number, end: number): string {
    const children: readonly Nodes[] = 'children' in node ? node.children : []
    if (!('url' in node && isComputerPath(node.url))) {
      return children.length > 0 ? written(children, start, end) : source.slice(start, end)
    }
    // "[地址]: /西湖区/文三路" is to be read.
    if (node.type === 'definition') return unused.has(node.identifier) ? source.slice(start, end) : ''
    const first = children[0]?.position?.start.offset
    const last = children.at(-1)?.position?.end.offset
    const words =
      node.type === 'image' ? node.alt : first !== undefined && written(children, first, last ?? first)
    // Some links have their address for a name.
    const name = plainText(node)
    const isNamed = words && name !== node.url && !absolutePath.test(name)
    return isNamed ? words : decoded(lastSegment(name || node.url))
  }

  return written
}

function decoded(name: string) {
  try {
    return decodeURIComponent(name)
  } catch {
    return name
  }
}
