import { Tokenizer } from 'htmlparser2'

export interface Attribute {
  /** In small letters. */
  name: string
  value: string
  /** As the source has it, fit to stand between double quotes. */
  written: string
}

export interface Listener {
  /** A piece of text: as the source has it, and as it reads. */
  text(written: string, value: string): void
  /** What follows an opening tag can be left out up to a place that the answer names. */
  open(name: string, attributes: Attribute[], end: number): number | undefined
  close(name: string): void
}

/** Elements whose content a browser doesn't read as tags; here it is read all the same. */
const unread = new Set([
  'script',
  'style',
  'iframe',
  'noembed',
  'noframes',
  'title',
  'textarea',
  'xmp',
  'plaintext',
])

/** Goes through the tags and texts of a page once, from the start to the end; comments are passed over. */
export function scanHtml(html: string, listener: Listener) {
  /** Where the piece begins that is read now, and where to go on after it. */
  let start = 0
  let next = html.length
  let entityEnd = -1
  let name = ''
  let attributes: Attribute[] = []
  let attribute = { name: '', value: '', end: 0 }

  const piece = (from: number, to: number) => html.slice(start + from, start + to)
  const open = (index: number) => {
    const end = start + index + 1
    const goOn = listener.open(name, attributes, end) ?? (unread.has(name) ? end : undefined)
    if (goOn === undefined) return
    next = goOn
    tokenizer.pause()
  }

  const tokenizer = new Tokenizer(
    {},
    {
      ontext(from, to) {
        const text = piece(from, to)
        listener.text(text, text)
      },
      ontextentity(code, end) {
        // One that stands for two characters comes twice.
        const isSecond = start + end === entityEnd
        entityEnd = start + end
        const written = isSecond ? '' : html.slice(html.lastIndexOf('&', entityEnd - 1), entityEnd)
        listener.text(written, String.fromCodePoint(code))
      },
      onopentagname(from, to) {
        name = piece(from, to).toLowerCase()
        attributes = []
      },
      onattribname(from, to) {
        attribute = { name: piece(from, to).toLowerCase(), value: '', end: to }
      },
      onattribdata(from, to) {
        attribute.value += piece(from, to)
      },
      onattribentity(code) {
        attribute.value += String.fromCodePoint(code)
      },
      onattribend(_, end) {
        attributes.push({
          name: attribute.name,
          value: attribute.value,
          written: writtenValue(piece(attribute.end, end)),
        })
      },
      onopentagend: open,
      onselfclosingtag: open,
      onclosetag: (from, to) => listener.close(piece(from, to).toLowerCase()),
      oncdata() {},
      oncomment() {},
      ondeclaration() {},
      onend() {},
      onprocessinginstruction() {},
    },
  )

  while (start < html.length) {
    next = html.length
    tokenizer.reset()
    tokenizer.write(html.slice(start))
    tokenizer.end()
    start = next
  }
}

/** What follows the name of an attribute, without its quotes. */
function writtenValue(source: string) {
  const value = source.replace(/^\s*=\s*/, '')
  const isQuoted = value[0] === '"' || value[0] === "'"
  return (isQuoted ? value.slice(1, -1) : value).replaceAll('"', '&quot;')
}
