import type { Nodes, Root } from 'mdast'

/** The deepest tree that a chat message is drawn from. */
const markdownMaxDepth = 60

const isDeeperThan = (node: Nodes, levels: number): boolean =>
  levels < 0 || ('children' in node && node.children.some((child) => isDeeperThan(child, levels - 1)))

/** Shows a source that nests without end as it was written. */
export function remarkDepthLimit() {
  return (tree: Root, file: unknown) => {
    if (!isDeeperThan(tree, markdownMaxDepth)) return
    tree.children = [{ type: 'paragraph', children: [{ type: 'text', value: String(file) }] }]
  }
}
