import type { CloudDocBlock } from './cloudDoc.ts'
import type { RichTextNode } from './richText.ts'

const outdated = new WeakSet<Node>()

/** The texts of a line with their looks, for an element in which people write. */
export function drawLine(element: HTMLElement, { content, kind }: CloudDocBlock) {
  const nodes = content.content ?? []
  const lines = kind === 'blockquote' ? nodes.map((line) => line.content ?? []) : [nodes]
  const fresh = document.createElement('div')
  fresh.append(...lines.flatMap((line, at) => [...(at > 0 ? ['\n'] : []), ...line.flatMap(drawn)]))
  // Else the last line couldn't be seen while it is empty.
  if (fresh.textContent.endsWith('\n')) fresh.append(document.createElement('br'))
  // The browser can undo only what lies in the nodes that it has written in, and would do it again beside others.
  if (fresh.innerHTML === element.innerHTML) return
  for (const node of element.childNodes) outdated.add(node)
  element.replaceChildren(...fresh.childNodes)
}

/** Words that were drawn anew stand there twice when the browser does again what had put them there. */
export function removeOutdated(element: HTMLElement) {
  for (const node of [...element.childNodes]) if (node.textContent && outdated.has(node)) node.remove()
}

function drawn({ content, marks = [], text = '', type }: RichTextNode): (Node | string)[] {
  if (type === 'hardBreak') return ['\n']
  if (content) return content.flatMap(drawn)
  if (marks.length === 0) return [text]
  const span = document.createElement('span')
  span.dataset.looks = marks.map((mark) => mark.type).join(' ')
  span.textContent = text
  return [span]
}
