import { SaxesParser } from 'saxes'
import { PreviewError } from '../PreviewError.ts'

export interface XmlHandlers {
  /** Names of elements and attributes come without their prefix: some writers put one before each. */
  open?: (name: string, attributes: Readonly<Record<string, string>>) => void
  text?: (text: string) => void
  close?: (name: string) => void
}

/** Each costs memory until it is closed, and a small archive holds millions. */
const deepest = 1000
const mostAttributes = 1000

/** Without its prefix. */
export const localName = (name: string) => name.slice(name.indexOf(':') + 1)

/** Reads XML as its bytes come in; the answer takes them. What the handlers throw ends the reading. */
export function xmlEventStream({ open, text, close }: XmlHandlers) {
  const decoder = new TextDecoder()
  const parser = new SaxesParser<{ position: false; xmlns?: false }>({ position: false })
  const refuse = () => {
    throw new PreviewError('不支持的表格 XML')
  }
  // Only a document type can define entities that grow without end.
  parser.on('doctype', refuse)
  let depth = 0
  let count = 0
  parser.on('attribute', () => {
    if (++count > mostAttributes) refuse()
  })
  parser.on('opentag', ({ name, attributes }) => {
    count = 0
    if (++depth > deepest) refuse()
    for (const key in attributes) if (key.includes(':')) attributes[localName(key)] ??= attributes[key]!
    open?.(localName(name), attributes)
  })
  if (text) {
    parser.on('text', text)
    parser.on('cdata', text)
  }
  parser.on('closetag', ({ name }) => {
    depth--
    close?.(localName(name))
  })
  return (bytes: Uint8Array, last: boolean) => {
    parser.write(decoder.decode(bytes, { stream: !last }))
    if (last) parser.close()
  }
}
