import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { flag, object, ShapeError, text } from '../../core/shape.ts'
import { relayFilesOf } from './relayFiles.ts'
import { uploadsOf } from './uploads.ts'

export const fileOrders: Orders = {
  /** Lets a file on the relay expire. */
  'expire-file': order(object({ id: text }), ({ id }, world) => {
    const file = relayFilesOf(world).find(id)
    if (!file) throw new ShapeError(`there is no file ${id}`)
    file.isExpired = true
  }),

  /** Makes the relay forget uploads that aren't finished, as after a restart. */
  'forget-uploads': order(object(whose), ({ account }, world) => {
    uploadsOf(accountOf(world, account)).clear()
  }),

  /** Whether the relay takes files in chunks; an old one knows nothing of them. */
  chunks: order(object({ on: flag }), ({ on }, world) => {
    relayFilesOf(world).takesChunks = on
  }),
}
