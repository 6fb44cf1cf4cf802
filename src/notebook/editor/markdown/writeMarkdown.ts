/*
 * Turns one block node of a note into Markdown, choosing the form by the node's type. Quotes call
 * the same function again for their children and lists recurse with a growing indent, while inline
 * text and addresses are left to the helpers of writeInline. A type without a case of its own is
 * written as its inline content.
 */
import type { DocNode } from './docNode.ts'
import { addressToMarkdown, inlineToMarkdown, longestRun } from './writeInline.ts'

export function blockToMarkdown(node: DocNode): string {
  const { type, attrs = {}, content } = node
  switch (type) {
    case 'heading':
      return `${'#'.repeat(Number(attrs.level))} ${inlineToMarkdown(content)}`
    case 'horizontalRule':
      return '---'
    case 'codeBlock':
      return codeToMarkdown(content?.map(({ text }) => text).join('') ?? '', attrs.language)
    case 'noteImage':
      return pictureToMarkdown(String(attrs.src), String(attrs.alt))
    case 'blockquote':
      // The children are joined before the text is split into lines, so the blank line between two
      // of them gets a bare > and the quote doesn't fall apart there.
      return (content ?? [])
        .map(blockToMarkdown)
        .join('\n\n')
        .split('\n')
        .map((line) => (line ? `> ${line}` : '>'))
        .join('\n')
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return listToMarkdown(node, '')
    default:
      return inlineToMarkdown(content)
  }
}

/** A fence that the code itself doesn't hold. */
function codeToMarkdown(code: string, language: unknown) {
  // Code that holds three backticks gets a fence of tildes, longer than any run of them inside:
  // with five in a row the fence has six.
  const fence = code.includes('```') ? '~'.repeat(Math.max(4, longestRun(code, /~+/g) + 1)) : '```'
  return `${fence}${language ?? ''}\n${code}\n${fence}`
}

const pictureToMarkdown = (src: string, alt: string) =>
  src && `![${alt.replace(/[[\]]/g, '').replace(/\s+/g, ' ')}](${addressToMarkdown(src)})`

/** The items of a list hold a line of text and deeper lists. */
function listToMarkdown({ type, attrs, content = [] }: DocNode, indent: string): string {
  // Begins one below the first number because an item adds one before it is written: a start of 3
  // gives 2, then 3 and 4. An item's own number wins, and the count goes on from there.
  let number = Number(attrs?.start ?? 1) - 1
  const lines = content.flatMap(({ attrs, content = [] }) => {
    number = Number(attrs?.number ?? number + 1)
    const box = attrs?.checked ? '- [x] ' : '- [ ] '
    const mark = type === 'taskList' ? box : type === 'orderedList' ? `${number}. ` : '- '
    return content.map((child) =>
      child.type === 'paragraph'
        ? indent + mark + inlineToMarkdown(child.content)
        : listToMarkdown(child, `${indent}  `),
    )
  })
  return lines.join('\n')
}
