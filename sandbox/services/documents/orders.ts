/*
 * Plays a second person who types into a document while the account has it open. The order finds
 * the document and paragraph, makes sure that the other person may write there, shows them at that
 * block, and then appends the text and announces the change.
 */
import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { object, optional, ShapeError, text } from '../../core/shape.ts'
import { documentsOf, line } from './documents.ts'

export const documentOrders: Orders = {
  /**
   * Somebody else types at the end of a paragraph: of the one in which the account was at work last, unless told
   * otherwise.
   */
  'write-in-doc': order(
    object({ ...whose, from: text, doc: optional(text), block: optional(text), text }),
    (given, world) => {
      const [account, other] = [accountOf(world, given.account), accountOf(world, given.from)]
      const documents = documentsOf(world)
      const doc = documents.meant(account, given.doc)
      const last = doc.places.get(account.name) as { block: string } | undefined
      const block = doc.blocks.find(({ id }) => id === (given.block ?? last?.block))
      if (!block) throw new ShapeError('which paragraph?')
      // Somebody who can't open the document yet becomes an editor of it first.
      if (!documents.open(doc.id, other)) doc.people.set(other.name, 'editor')
      documents.present(doc, other.name, { block: block.id })
      // Builds a new node, because the old one may be a constant from start.ts that other
      // sandboxes use too.
      block.content = { ...block.content, content: [...(block.content.content ?? []), ...line(given.text)] }
      documents.changed(doc, other.name)
      return { doc: doc.id, block: block.id }
    },
    { 'Lin types into your paragraph': { from: 'lin', text: '（林夏补充）' } },
  ),
}
