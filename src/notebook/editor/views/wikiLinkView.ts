import type { Node } from 'prosemirror-model'

/** A link to another note, which wraps like the words around it. */
export function wikiLinkView({ attrs: { target, alias } }: Node) {
  const dom = document.createElement('span')
  dom.role = 'link'
  dom.dataset.target = target
  dom.title = target
  dom.textContent = alias || target
  return { dom }
}
