import { object, text } from '../../core/shape.ts'
import type { Subject } from '../../core/subject.ts'
import { cloudEndpoints } from '../tables/cloudEndpoints.ts'
import { carryOutDocOp, docOp, documentsOf, emptyDoc } from './documents.ts'
import { documentOrders } from './orders.ts'
import { startDocuments } from './start.ts'

/** Texts in the cloud that several people write. */
export const sharedDocuments: Subject = {
  endpoints: [
    cloudEndpoints({
      path: '/app/docs',
      itemsOf: documentsOf,
      empty: emptyDoc,
      unknown: '文档不存在',
      inGroups: 'groupDocs',
      // In no order that a phone could rely on.
      content: ({ blocks }) => ({ blocks: blocks.toReversed() }),
      op: docOp,
      carryOut: carryOutDocOp,
      place: object({ block: text }),
    }),
  ],
  orders: [documentOrders],
  start: startDocuments,
}
