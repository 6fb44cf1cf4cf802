/*
 * Walks a tree in place and turns install addresses in its text nodes into links. A source without
 * the scheme is left alone after one test. Otherwise linkIn goes down through the parents, lets
 * rejoin mend a text that the parser has cut, and replaces it by the pieces that splitItmsServices
 * returns.
 */
import type { Link, Nodes, Parents, PhrasingContent, Root, Text } from 'mdast'
import { splitItmsServices } from './itmsServices.ts'

const closed: ReadonlySet<string> = new Set([
  'link',
  'linkReference',
  'code',
  'inlineCode',
  'html',
  'definition',
])

/** Links the addresses by which an iPhone installs an app, and nothing inside one that isn't valid. */
export function remarkItmsServicesLinks() {
  return (tree: Root, file: unknown) => {
    if (/itms-services/i.test(String(file))) linkIn(tree)
  }
}

function linkIn(parent: Parents) {
  const children = parent.children as Nodes[]
  for (let at = 0; at < children.length; at++) {
    const child = children[at]!
    if (child.type !== 'text') {
      if ('children' in child && !closed.has(child.type)) linkIn(child)
      continue
    }
    // Must come before the split: the web address inside the install address may be a link node
    // already, and the text alone would end in front of it.
    rejoin(children, at)
    const pieces = splitItmsServices(child.value)
    if (!pieces.some(({ href }) => href)) continue
    const nodes = pieces.map(
      ({ text, href }): PhrasingContent =>
        href
          ? { type: 'link', url: href, children: [{ type: 'text', value: text }] }
          : { type: 'text', value: text },
    )
    children.splice(at, 1, ...nodes)
    // Steps over the new nodes: with three pieces put in at 2, the loop goes on at 5.
    at += nodes.length - 1
  }
}

/** Undoes the link that the parser made of the web address inside an install link. */
function rejoin(siblings: Nodes[], at: number) {
  const text = siblings[at] as Text
  const link = siblings[at + 1]
  if (
    !text.value.split(/\s/).at(-1)?.includes('itms-services://') ||
    !isAutolink(link) ||
    !follows(text, link)
  )
    return
  text.value += link.url
  siblings.splice(at + 1, 1)
  const rest = siblings[at + 1]
  if (rest?.type !== 'text' || !follows(link, rest)) return
  text.value += rest.value
  siblings.splice(at + 1, 1)
}

const isAutolink = (node: Nodes | undefined): node is Link => {
  if (node?.type !== 'link' || node.children.length !== 1) return false
  const [label] = node.children
  return label?.type === 'text' && label.value === node.url
}

/**
 * Nodes without a position follow nothing, so they are not merged.
 */
const follows = (before: Nodes, after: Nodes) =>
  before.position !== undefined && before.position.end.offset === after.position?.start.offset
