import { autolinkEnd, isHttpUrl } from './autolinks.ts'

/** What the transform reads and replaces of a Markdown tree. */
interface MarkdownNode {
  type: string
  children?: MarkdownNode[]
  position?: { start: { offset?: number }; end: { offset?: number } }
}

const maxPasses = 4

/**
 * Ends bare addresses before Chinese marks and before the emphasis that closes behind them. Such an address is put
 * in brackets and the source parsed again, since the parser would make the marks part of the link.
 */
export function remarkAutolinkBoundary(this: { parse(source: string): unknown }) {
  return (tree: unknown, file: unknown) => {
    const root = tree as MarkdownNode
    let source = String(file)
    if (!/https?:\/\/|www\./i.test(source)) return
    for (let pass = 0; pass < maxPasses; pass++) {
      const addresses = misreadAddresses(root, source)
      if (!addresses.length) return
      let end = 0
      let rewritten = ''
      for (const address of addresses) {
        rewritten += source.slice(end, address.start) + address.marked
        end = address.end
      }
      source = rewritten + source.slice(end)
      root.children = (this.parse(source) as MarkdownNode).children
    }
  }
}

/** The right ends of the bare addresses that the parser drew too long. */
function misreadAddresses(root: MarkdownNode, source: string) {
  const found: { start: number; end: number; marked: string }[] = []
  const nodes = [root]
  for (let node = nodes.pop(); node; node = nodes.pop()) {
    for (const child of node.children ?? []) nodes.push(child)
    const start = node.position?.start.offset
    const linkEnd = node.position?.end.offset
    if (node.type !== 'link' || start === undefined || linkEnd === undefined) continue
    const text = source.slice(start, linkEnd)
    if (!/^(?:https?:\/\/|www\.)/i.test(text)) continue
    const length = autolinkEnd(source, start, text)
    const marked = length < text.length && inMarks(text.slice(0, length))
    if (marked) found.push({ start, end: start + length, marked })
  }
  return found.sort((a, b) => a.start - b.start)
}

/** An address as a link that ends with it; nothing for what is none. */
function inMarks(address: string) {
  if (/^h/i.test(address)) return !/[<>\\]/.test(address) && isHttpUrl(address) && `<${address}>`
  return !/[<>\\()[\]]/.test(address) && `[${address}](http://${address})`
}
