import { object, record, ShapeError, text } from '../../core/shape.ts'
import { type Frames, frame } from '../../relay/frames.ts'
import { sendMessage } from './send.ts'
import { sendArgs } from './sendArgs.ts'

export const messagingFrames: Frames = {
  'im-send': frame(object({ id: text, args: record }), ({ id, args }, phone, world) => {
    if (args.id !== id) throw new ShapeError('args.id must be the id of the frame')
    const sent = sendMessage(world, phone.account, sendArgs(args, 'args'))
    phone.send(
      'error' in sent ? { t: 'im-err', id, retryable: false, ...sent } : { t: 'im-ack', id, ...sent },
    )
  }),
}
