/*
 * Turns a parsed Markdown tree into React nodes. Functions that call each other walk the tree and
 * share the state of one call: known link targets, closed diagrams, text direction and the count
 * of formulas. Containers go through blocksIn or inside, which come back to draw for what is
 * nested. Links, pictures, code, tables and words are handed to the caller's elements, which
 * decide how they look. Targets are collected before the walk, since a reference may stand before
 * its definition.
 */
import type { Definition, List, ListItem, Nodes, Parents, Root, Table, TableCell, Text } from 'mdast'
import { createElement, Fragment, type ReactNode } from 'react'
import { isHttpUrl } from '#shared/text/autolinks.ts'
import { findDiagramSources } from './code/findDiagramSources.ts'
import { highlighterOf } from './code/highlighter.ts'
import { Formula } from './Formula.tsx'
import styles from './markdown.module.css'
import type { MarkdownElements } from './parsing/elements.ts'
import { numbersOf } from './parsing/listNumbers.ts'
import { plainText } from './parsing/plainText.ts'
import { collectTargets, type Targets } from './parsing/targets.ts'
import { typesetter } from './typesetter.ts'

/**
 * The backslashes are doubled because this is a piece of a RegExp that is built from a string.
 */
const cjk = '\\u3000-\\u30ff\\u3400-\\u9fff\\uf900-\\ufaff\\uff00-\\uffef'
/** Chinese words that a line break parts stand without a space. */
const breakInChinese = new RegExp(`([${cjk}])\\n(?=[${cjk}])`, 'g')

/** A block with more formulas would hold up the screen; the others are shown as they were written. */
const mostFormulas = 300

/** What no line begins with. */
const closingMarks = /^[，。、；：！？）】》」』”’…,.;:!?)\]]+/
/**
 * Gives the run of closing marks at the start of a text, "），" for "），so", and nothing for any
 * other node.
 */
const marksOf = (node: Nodes | undefined) =>
  node?.type === 'text' ? (closingMarks.exec(node.value)?.[0] ?? '') : ''

const rightToLeft = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/

interface Surroundings {
  /** What the text around defines. */
  targets?: Targets
  /** More text follows. */
  growing?: boolean
}

export function drawMarkdown(
  root: Root,
  source: string,
  elements: MarkdownElements,
  { targets, growing = false }: Surroundings = {},
): ReactNode {
  const diagrams = findDiagramSources(source)
  // One such letter anywhere in the source is enough; each element then finds its direction from
  // its own text.
  const direction = rightToLeft.test(source) ? { dir: 'auto' } : undefined
  // A copy, so that targets found in this block don't get into the caller's map.
  const known = new Map(targets)
  if (source.includes(']:')) collectTargets(root, known)

  // Counts inline formulas over the whole call, however deeply they are nested.
  let formulas = 0
  const inside = ({ children }: Parents, isLink = false) =>
    children.map((child, at) => {
      // A formula can look like anything, and a link shows where it leads.
      if (isLink) return child.type === 'inlineMath' ? child.value : draw(child, true)
      // Marks behind a formula are drawn with it, so that no line can break between them. For
      // "$x$, so" the formula takes the comma.
      if (child.type === 'inlineMath') return drawFormula(child.value, marksOf(children[at + 1]))
      // The other half of the step above: the text behind the formula loses the same marks, and
      // "$x$, so" goes on with " so". Both halves use marksOf, so nothing is lost or doubled.
      const marks = children[at - 1]?.type === 'inlineMath' ? marksOf(child) : ''
      // Changes a copy, since the caller may still use the tree, as prepare does for typesetting.
      return draw(marks ? { ...(child as Text), value: (child as Text).value.slice(marks.length) } : child)
    })
  const blocksIn = (parent: Parents) =>
    parent.children.map((child) => {
      // Markup that is shown as written comes back as a bare string and needs a paragraph to stand
      // as a block.
      const drawn = draw(child)
      return typeof drawn === 'string' ? element('p', { className: styles.source }, [drawn]) : drawn
    })
  // Children are passed as separate arguments, so React matches them by position and asks for no
  // keys.
  const element = (tag: string, props: object | null, children: ReactNode[] = []) =>
    createElement(tag, direction ? { ...props, ...direction } : props, ...children)

  function draw(node: Nodes, isLink = false): ReactNode {
    switch (node.type) {
      case 'text': {
        // Words in a link skip the element for text, also within bold, italic or struck words,
        // which pass isLink on.
        const words = (text: string) => (elements.text && !isLink ? elements.text(text) : text)
        if (!node.value.includes('\n')) return words(node.value)
        // "中\n文\n字" becomes "中文字": the second character is only looked at and so is free for the
        // next match. Between Latin words the break stays and is seen as a space.
        if (!elements.keepsLines) return words(node.value.replace(breakInChinese, '$1'))
        // "a\nb" gives the first line, a break and the second line; the false before the first
        // line draws nothing.
        return fragment(node.value.split('\n').flatMap((line, at) => [at > 0 && <br />, words(line)]))
      }
      case 'paragraph':
        return element('p', null, inside(node))
      case 'heading':
        return element(`h${node.depth}`, null, inside(node))
      case 'strong':
        return element('strong', null, inside(node, isLink))
      case 'emphasis':
        return element('em', null, inside(node, isLink))
      case 'delete':
        return element('del', null, inside(node, isLink))
      case 'blockquote':
        return element('blockquote', null, blocksIn(node))
      case 'break':
        return <br />
      case 'inlineCode':
        return <code>{node.value}</code>
      case 'code':
        // What colours and sets it is fetched while a reply is read, which may be before anybody sees it.
        void highlighterOf(node.lang ?? '').prepare()
        // The last argument is true only for a closed block. Both sides are trimmed, or a blank
        // line at the end would keep them from matching.
        return elements.code(
          node.value,
          node.lang ?? undefined,
          node.lang?.toLowerCase() === 'mermaid' && diagrams.has(node.value.trim()),
        )
      case 'math':
        void typesetter.prepare()
        return <Formula source={node.value} isBlock />
      case 'thematicBreak':
        return elements.hasRules && <hr />
      case 'list':
        return drawList(node)
      case 'table':
        return elements.table(drawTable(node))
      case 'link':
        return elements.link(node.url, fragment(inside(node, true)), plainText(node))
      case 'image':
        return elements.image(node.url, node.alt ?? '')
      case 'linkReference':
        // Without a known target the link element still gets the words, with an empty address.
        return elements.link(known.get(node.identifier) ?? '', fragment(inside(node, true)), plainText(node))
      case 'imageReference':
        return elements.image(known.get(node.identifier) ?? '', node.alt ?? '')
      case 'footnoteReference':
        return <sup>{node.label ?? node.identifier}</sup>
      case 'footnoteDefinition':
        return element('div', { className: styles.footnote }, [
          <sup key="label">{node.label ?? node.identifier}</sup>,
          ...inside(node),
        ])
      case 'definition':
        // Asks the caller's targets and not the copy, which also holds the definitions of this
        // block. Without targets, as while a text grows, nothing is drawn; nor is an address that
        // is empty or begins with "#".
        return targets && !targets.has(node.identifier) && /^[^#]/.test(node.url) && drawUnused(node)
      case 'html':
        // What is left of the markup is a string, which React escapes.
        return drawHtml(node.value)
      default:
        return null
    }
  }

  /** Whoever writes "[会议]: https://…" or "[地址]: /西湖区" and refers to it nowhere wants it to be read. */
  const drawUnused = ({ identifier, label, title, url }: Definition) =>
    element('p', null, [
      `[${label ?? identifier}]: `,
      isHttpUrl(url) ? elements.link(url, url, url) : url,
      title && ` "${title}"`,
    ])

  function drawFormula(source: string, marks: string) {
    void typesetter.prepare()
    // The 300th formula is still typeset, the 301st is code. The marks are drawn in both cases, as
    // the text behind has already given them up.
    return ++formulas > mostFormulas ? (
      <>
        <code>{source}</code>
        {marks}
      </>
    ) : (
      <Formula source={source} marks={marks} />
    )
  }

  function drawList(list: List) {
    // One spread item loosens the whole list, so that its items don't differ in their gaps.
    const isSpread = list.spread || list.children.some(({ spread }) => spread)
    if (!list.ordered) {
      const items = list.children.map((item) => drawItem(item, isSpread === true))
      return element('ul', null, items)
    }
    const numbers = numbersOf(list)
    const items = list.children.map((item, at) => {
      // Only a jump is written out: for 1, 2, 5, 6 the list starts at 1, the third item gets the
      // value 5, and the browser counts on to 6.
      const isNext = at === 0 || numbers[at] === numbers[at - 1]! + 1
      return drawItem(item, isSpread === true, isNext ? undefined : numbers[at])
    })
    // The width of the largest number for the style sheet: a list from 98 to 101 gives 3.
    const digits = String(numbers.reduce((one, other) => Math.max(one, other), 0)).length
    return element('ol', { start: numbers[0], style: { '--digits': digits } }, items)
  }

  function drawItem(item: ListItem, isSpread: boolean, value?: number) {
    // An ordinary item has no boolean here, which tells it from a task that isn't done.
    const isTask = elements.hasCheckboxes && typeof item.checked === 'boolean'
    // In a tight list the paragraphs lose their element and with it their margins; other blocks
    // are drawn as usual.
    const children = item.children.map((child) =>
      !isSpread && child.type === 'paragraph' ? fragment(inside(child)) : draw(child),
    )
    if (isTask) children.unshift(<input type="checkbox" checked={item.checked === true} disabled readOnly />)
    return element('li', { className: isTask ? styles.task : undefined, value }, children)
  }

  function drawTable(table: Table) {
    const [head, ...body] = table.children
    // A row that is still being written doesn't move the others.
    const whole = growing && body.length > 1 ? body.slice(0, -1) : body
    // One list of texts for each column of the head. A sole row is taken into account even while
    // it grows, and cells beyond the head are passed over.
    const texts: string[][] = (head?.children ?? []).map(() => [])
    for (const { children } of whole)
      for (const [column, cell] of children.entries()) texts[column]?.push(plainText(cell).trim())
    const columns = texts.map((cells, column) => {
      // An alignment in the source wins; without one, a column of numbers goes to the right.
      const align = table.align?.[column] ?? (areNumbers(cells) ? 'right' : undefined)
      return align && { style: { textAlign: align } }
    })
    const row = (tag: 'th' | 'td', cells: readonly TableCell[] = []) => {
      // The head sets the width: further cells of a longer row aren't drawn.
      const drawn = cells
        .slice(0, columns.length)
        .map((cell, column) => element(tag, columns[column] ?? null, inside(cell)))
      // Under a head of four columns, a row with one cell gets one empty cell that spans three.
      const lacking = columns.length - drawn.length
      // A single one for all that it lacks: a short text can have a wide head and thousands of rows.
      if (lacking > 0) drawn.push(element(tag, { colSpan: lacking }))
      return element('tr', null, drawn)
    }
    return (
      <table>
        <thead>{row('th', head?.children)}</thead>
        {element(
          'tbody',
          null,
          body.map(({ children }) => row('td', children)),
        )}
      </table>
    )
  }

  return fragment(blocksIn(root))
}

/**
 * A single child stands for itself, without a fragment around it.
 */
const fragment = (children: ReactNode[]) =>
  children.length === 1 ? children[0] : createElement(Fragment, null, ...children)

/** Markup of the source is shown as it was written; only a line break means one, as in the cells of a table. */
const drawHtml = (value: string) =>
  /^<br\s*\/?>$/i.test(value) ? <br /> : /^<!--.*-->$/s.test(value) ? null : value

/**
 * Takes "-3.5%", "¥1,200" and "15 kg", but neither "10 days", whose unit is longer than three
 * letters, nor "2024-05".
 */
const number = /^[-+−±≈<>¥$€£]?\s*\d[\d,.]*\s*(?:%|[a-zA-Z]{0,3})$/

/** Numbers, with a gap or a dash here and there. */
function areNumbers(cells: readonly string[]) {
  // Empty cells and dashes have no say: "12", "–", "7" still counts as a column of numbers.
  const texts = cells.filter((text) => !/^[-–—]*$/.test(text))
  // The length is asked first because every() is true for an empty list, which would move a column
  // of mere gaps to the right.
  return texts.length > 0 && texts.every((text) => number.test(text))
}
