import { type DOMOutputSpec, type Node, Schema } from 'prosemirror-model'
import { itemNumbers } from './itemNumbers.ts'

const textOf = (element: HTMLElement, name: string) => element.getAttribute(name) ?? ''

/** Only these lead anywhere when they are tapped. */
export const opensSafely = (href: string) => /^(?:https?:|mailto:|tel:)/i.test(href)

/** So many blocks are laid out quickly. */
const shortNote = 60

let isOpening = false

/**
 * Draws a note that is opened. The blocks of a long one may stay without a layout until they come into sight; one that
 * begins under the caret later on may not, for the browser types into it at once.
 */
export function drawOpened<Result>(doc: Node, draw: () => Result): Result {
  isOpening = doc.childCount > shortNote
  try {
    return draw()
  } finally {
    isOpening = false
  }
}

const settled = () => (isOpening ? { 'data-settled': '' } : {})

const tagged = (tag: string) => (): DOMOutputSpec => [tag, 0]
const blockTagged = (tag: string) => (): DOMOutputSpec => [tag, settled(), 0]

/**
 * What a note is made of: exactly what its markdown can say. The items of a list therefore hold one line of text and
 * deeper lists.
 */
export const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    paragraph: { group: 'block', content: 'inline*', parseDOM: [{ tag: 'p' }], toDOM: blockTagged('p') },
    heading: {
      group: 'block',
      content: '(text | wikiLink)*',
      attrs: { level: { default: 1 } },
      defining: true,
      parseDOM: [1, 2, 3, 4, 5, 6].map((level) => ({ tag: `h${level}`, attrs: { level } })),
      toDOM: ({ attrs }) => [`h${attrs.level}`, settled(), 0],
    },
    codeBlock: {
      group: 'block',
      content: 'text*',
      marks: '',
      attrs: { language: { default: null } },
      code: true,
      defining: true,
      parseDOM: [{ tag: 'pre', preserveWhitespace: 'full' }],
      toDOM: () => ['pre', { spellcheck: 'false', ...settled() }, ['code', 0]],
    },
    horizontalRule: { group: 'block', parseDOM: [{ tag: 'hr' }], toDOM: () => ['hr'] },
    noteImage: {
      group: 'block',
      attrs: { src: { default: '' }, alt: { default: '' } },
      draggable: true,
      parseDOM: [
        {
          tag: 'img[src]',
          getAttrs: (image) => {
            const src = textOf(image, 'src')
            return /^(?:https?|nb-att):/.test(src) && { src, alt: textOf(image, 'alt') }
          },
        },
      ],
      toDOM: ({ attrs }) => ['img', attrs],
    },
    blockquote: {
      group: 'block',
      content: 'block+',
      defining: true,
      parseDOM: [{ tag: 'blockquote' }],
      toDOM: blockTagged('blockquote'),
    },
    taskList: {
      group: 'block list',
      content: 'taskItem+',
      parseDOM: [{ tag: 'ul[data-tasks]', priority: 60 }],
      toDOM: () => ['ul', { 'data-tasks': '', ...settled() }, 0],
    },
    bulletList: {
      group: 'block list',
      content: 'listItem+',
      parseDOM: [{ tag: 'ul' }],
      toDOM: blockTagged('ul'),
    },
    orderedList: {
      group: 'block list',
      content: 'listItem+',
      attrs: { start: { default: 1 } },
      parseDOM: [{ tag: 'ol', getAttrs: (list) => ({ start: (list as HTMLOListElement).start ?? 1 }) }],
      toDOM: (list) => {
        const { start } = list.attrs
        const digits = String(itemNumbers(list).reduce((one, other) => Math.max(one, other), 0)).length
        return ['ol', { ...(start !== 1 && { start }), style: `--digits: ${digits}`, ...settled() }, 0]
      },
    },
    listItem: {
      content: 'paragraph list*',
      /** The number that somebody has given it, if it isn't the next one. */
      attrs: { number: { default: null } },
      defining: true,
      parseDOM: [
        { tag: 'li', getAttrs: (item) => ({ number: Number.parseInt(textOf(item, 'value'), 10) || null }) },
      ],
      toDOM: ({ attrs }) => ['li', { value: attrs.number }, 0],
    },
    taskItem: {
      content: 'paragraph list*',
      attrs: { checked: { default: false } },
      defining: true,
      parseDOM: [
        {
          tag: 'li[data-checked]',
          priority: 60,
          getAttrs: (item) => ({ checked: textOf(item, 'data-checked') === 'true' }),
        },
      ],
      toDOM: ({ attrs }) => ['li', { 'data-checked': String(attrs.checked) }, 0],
    },
    text: { group: 'inline' },
    hardBreak: {
      group: 'inline',
      inline: true,
      selectable: false,
      linebreakReplacement: true,
      leafText: () => '\n',
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
    },
    wikiLink: {
      group: 'inline',
      inline: true,
      attrs: { target: { default: '' }, alias: { default: '' } },
      leafText: ({ attrs }) => attrs.alias || attrs.target,
      parseDOM: [
        {
          tag: 'button[data-wikilink-target]',
          getAttrs: (button) => ({
            target: textOf(button, 'data-wikilink-target'),
            alias: textOf(button, 'data-wikilink-alias'),
          }),
        },
      ],
      toDOM: ({ attrs: { target, alias } }) => [
        'button',
        { type: 'button', 'data-wikilink-target': target, 'data-wikilink-alias': alias, title: target },
        alias || target,
      ],
    },
  },
  marks: {
    link: {
      attrs: { href: {} },
      inclusive: false,
      parseDOM: [{ tag: 'a[href]', getAttrs: (link) => ({ href: textOf(link, 'href') }) }],
      toDOM: ({ attrs: { href } }) => [
        'a',
        opensSafely(href) ? { href, target: '_blank', rel: 'noreferrer', title: href } : { title: href },
        0,
      ],
    },
    underline: { parseDOM: [{ tag: 'u' }], toDOM: tagged('u') },
    strike: {
      parseDOM: [
        { tag: 's, del, strike' },
        { style: 'text-decoration-line', getAttrs: (line) => line.includes('line-through') && null },
      ],
      toDOM: tagged('s'),
    },
    bold: {
      parseDOM: [
        { tag: 'strong' },
        // Some editors put all that is copied there into one that says it isn’t bold.
        { tag: 'b', getAttrs: (element) => element.style.fontWeight !== 'normal' && null },
        { style: 'font-weight=bold' },
        { style: 'font-weight=700' },
      ],
      toDOM: tagged('strong'),
    },
    italic: { parseDOM: [{ tag: 'em, i' }, { style: 'font-style=italic' }], toDOM: tagged('em') },
    code: { code: true, parseDOM: [{ tag: 'code' }], toDOM: tagged('code') },
    /** A mark that was written as itself, with a backslash. */
    escaped: {
      inclusive: false,
      parseDOM: [{ tag: 'span[data-escaped]' }],
      toDOM: () => ['span', { 'data-escaped': '' }, 0],
    },
  },
})

export const { nodes, marks } = schema
