import type { Nodes } from 'mdast'

/** What can be read of a part, without its marks. */
export const plainText = (node: Nodes): string =>
  'value' in node
    ? node.value
    : 'children' in node
      ? node.children.map(plainText).join('')
      : 'alt' in node
        ? (node.alt ?? '')
        : ''
