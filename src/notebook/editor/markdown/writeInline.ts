/*
 * Writes inline nodes as Markdown meant to be read back by `parseInline`. `inlineToMarkdown`
 * gathers neighbouring texts under one link, and `textsToMarkdown` sends them down a chain of
 * writers, from underline through strike and bold to italic, with `eachRun` parting them into runs
 * with and without the mark. Before signs are set, the reader's own rules (`guardSigns`,
 * `isPlain`, `bareUrlEnd`) tell how they would be read. Where they would fail, the words stay and
 * the mark is written another way or dropped.
 */
import { guardSigns } from '#shared/text/ordinarySigns.ts'
import { plainLink } from '../../notes/links.ts'
import { type DocNode, type Mark, sameMark } from './docNode.ts'
import { bareUrlEnd, escapeMarkdown, isPlain, outsideUrls } from './readInline.ts'

export function inlineToMarkdown(nodes: readonly DocNode[] = []): string {
  let markdown = ''
  for (let at = 0; at < nodes.length; at++) {
    const node = nodes[at]!
    if (node.type === 'hardBreak') markdown += '\n'
    if (node.type === 'wikiLink') markdown += wikiLinkToMarkdown(node)
    if (node.type !== 'text') continue
    const link = markOf(node, 'link')
    const from = at
    // Two texts without a link count as the same here. `at` stops at the last text taken, so `at +
    // 1` and `at + 2` are what follows the link.
    while (nodes[at + 1]?.type === 'text' && isSame(link, markOf(nodes[at + 1]!, 'link'))) at++
    const texts = nodes.slice(from, at + 1)
    markdown +=
      link?.type === 'link'
        ? linkToMarkdown(texts, link.attrs.href, nodes[at + 1], nodes[at + 2])
        : textsToMarkdown(texts)
  }
  return markdown
}

function wikiLinkToMarkdown({ attrs = {} }: DocNode) {
  const target = String(attrs.target).trim()
  const alias = String(attrs.alias).trim()
  if (!target) return ''
  // The reader would end or part such a link in the wrong place. A bar may stand in the alias,
  // because only the first one ends the target.
  if (/[[\]|]/.test(target) || /[[\]]/.test(alias)) return plainLink(target, alias)
  return alias && alias !== target ? `[[${target}|${alias}]]` : `[[${target}]]`
}

const markOf = (node: DocNode, type: Mark['type']) => node.marks?.find((mark) => mark.type === type)

const isSame = (one: Mark | undefined, other: Mark | undefined) =>
  one && other ? sameMark(one, other) : one === other

type Write = (texts: readonly DocNode[]) => string

/** What neighbours share is written around them once, the outermost first. */
const textsToMarkdown: Write = (texts) => eachRun(texts, 'underline', underlined, strikeOrLess)

const strikeOrLess: Write = (texts) => eachRun(texts, 'strike', struck, boldOrLess)
const boldOrLess: Write = (texts) => eachRun(texts, 'bold', bold, italicOrLess)
const italicOrLess: Write = (texts) => eachRun(texts, 'italic', italic, plain)
const plain: Write = (texts) => texts.map(plainToMarkdown).join('')

const underlined: Write = (texts) => between('<u>', strikeOrLess(texts), '</u>')
const struck: Write = (texts) => signed('~~', boldOrLess(texts))

/** Code may hold the closing sign, which would be taken for the end: then the words go without. */
const between = (opening: string, markdown: string, closing: string) =>
  guardSigns(opening + markdown + closing).indexOf(closing, opening.length + 1) ===
  opening.length + markdown.length
    ? opening + markdown + closing
    : markdown

/** Before a blank stands no sign. */
function signed(sign: string, markdown: string) {
  // Blanks in front move outside the sign: "  a" in bold becomes "  **a**". Blanks alone get no
  // sign.
  const words = markdown.trimStart()
  return markdown.slice(0, markdown.length - words.length) + (words && between(sign, words, sign))
}

/** What of a neighbour decides how a sign beside it is read; that of code doesn't. */
const beside = (node: DocNode | undefined) => (node && !markOf(node, 'code') ? node.text! : '')

type WriteMarked = (texts: readonly DocNode[], before?: DocNode, after?: DocNode) => string

/**
 * Neighbours come from `texts` alone: at the edge of a link or of an outer run they are
 * `undefined`, which counts as no text beside the sign.
 */
function eachRun(texts: readonly DocNode[], type: Mark['type'], marked: WriteMarked, unmarked: Write) {
  let markdown = ''
  for (let from = 0; from < texts.length; ) {
    const isMarked = markOf(texts[from]!, type) !== undefined
    let to = from + 1
    while (to < texts.length && (markOf(texts[to]!, type) !== undefined) === isMarked) to++
    const run = texts.slice(from, to)
    markdown += isMarked ? marked(run, texts[from - 1], texts[to]) : unmarked(run)
    from = to
  }
  return markdown
}

/** A single star next to a blank is no sign. */
const italic: WriteMarked = (texts, before, after) => {
  const markdown = plain(texts)
  const [start, end] = [beside(before), beside(after)]
  if (isPlain(start, '*', `${markdown}*${end}`) || isPlain(`${start}*${markdown}`, '*', end)) return markdown
  const inner = markdown.trim()
  // A star that remains once the escaped ones are gone could close the italic too early, so the
  // text then goes without.
  const hasStar = guardSigns(inner).replace(/\\./g, '').includes('*')
  // `inner` first occurs right behind the leading blanks, so blanks at both ends stay outside the
  // stars. The replacement is a function because "$&" in the text would otherwise be filled in.
  return inner && !hasStar ? markdown.replace(inner, () => `*${inner}*`) : markdown
}

/** Italic parts at either end stand apart: their star would be taken for one of the bold ones. */
const bold: WriteMarked = (texts, before, after) => {
  const all = [before, ...texts, after]
  // "**" is tried at the borders between the parts too, since italic ends get signs of their own
  // there. From the second part on, the opening "**" already stands before the text. One failure
  // is enough to write the whole run with "__".
  if (all.some((text, at) => isPlain((at > 1 ? '**' : '') + beside(all[at - 1]), '**', beside(text))))
    return signed('__', italicOrLess(texts))
  const isItalic = texts.map((text) => markOf(text, 'italic') !== undefined)
  const from = isItalic.indexOf(false)
  if (from < 0) return boldItalic(texts)
  const to = isItalic.lastIndexOf(false) + 1
  const [start, inner, end] = [texts.slice(0, from), texts.slice(from, to), texts.slice(to)]
  // Italic "a" before upright "b" gives "***a***" and then "**b**". An empty part adds nothing, as
  // `signed` puts no sign around no words.
  return boldItalic(start) + signed('**', italicOrLess(inner)) + boldItalic(end)
}

const boldItalic: Write = (texts) => signed('***', plain(texts))

function linkToMarkdown(texts: readonly DocNode[], href: string, ...after: (DocNode | undefined)[]) {
  const [{ text, marks = [] }] = texts as [DocNode]
  if (texts.length === 1 && text === href && marks.length === 1 && standsAlone(href, ...after)) return href
  return `[${textsToMarkdown(texts.map(asLabel))}](${addressToMarkdown(href)})`
}

/** A label ends at a bracket that has no backslash, which no code can have; two that open begin a link to a note. */
function asLabel(node: DocNode): DocNode {
  const { text = '', marks = [] } = node
  if (!/[[\]]/.test(text) || markOf(node, 'escaped')) return node
  // "a[1]" becomes "a[1\]"; a "[" at the front needs the backslash because it would stand next to
  // the label's own. The code mark has to go, since a backslash within code is read as text.
  return {
    ...node,
    text: text.replace(/\]|^\[|\[(?=\[)/g, '\\$&'),
    marks: marks.filter(({ type }) => type !== 'code'),
  }
}

/** Whether an address is read as a link as it stands, with what follows it. */
function standsAlone(href: string, next?: DocNode, afterNext?: DocNode) {
  const isEnd = (node: DocNode | undefined) => !node || node.type === 'hardBreak'
  const words = isEnd(next) ? '' : next?.text
  if (words === undefined || next?.marks?.length || !/^https?:\/\/./.test(href)) return false
  const link = afterNext && markOf(afterNext, 'link')
  const rest = link?.type === 'link' && link.attrs.href === afterNext?.text ? words + link.attrs.href : words
  // No more than two nodes are looked at, so the text must end there or hold a sign that stops an
  // address. Otherwise a later node could still lengthen it.
  const staysHere = isEnd(next) || isEnd(afterNext) || outsideUrls.test(rest)
  return staysHere && href.length > 8 && bareUrlEnd(href + rest, 0) === href.length
}

/** An address ends at a blank or a bracket. */
export const addressToMarkdown = (address: string) =>
  address.replace(/[\s)]/g, (character) => (character === ')' ? '%29' : encodeURIComponent(character)))

function plainToMarkdown(node: DocNode) {
  const text = node.text!
  if (markOf(node, 'code')) return codeToMarkdown(text)
  return markOf(node, 'escaped') ? escapeMarkdown(text) : text
}

function codeToMarkdown(text: string) {
  // One backtick more than the longest run inside, so that none there can close it: "a`b" goes
  // between two.
  const fence = '`'.repeat(longestRun(text, /`+/g) + 1)
  const isPadded = text.startsWith(' ') && text.endsWith(' ') && text.trim() !== ''
  // The reader takes one blank off either side of padded code, so blanks that belong to the text
  // need another pair around them.
  const padding = isPadded || text.startsWith('`') || text.endsWith('`') ? ' ' : ''
  return fence + padding + text + padding + fence
}

/**
 * `run` needs the `g` flag, or `matchAll` throws. Without a match the result is 0.
 */
export function longestRun(text: string, run: RegExp) {
  let longest = 0
  for (const [{ length }] of text.matchAll(run)) longest = Math.max(longest, length)
  return longest
}
