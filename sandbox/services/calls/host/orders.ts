import { randomUUID } from 'node:crypto'
import { accountOf, computerOf, type Orders, order, which } from '../../../core/order.ts'
import { count, listOf, object, oneOf, optional, text } from '../../../core/shape.ts'
import type { World } from '../../../core/world.ts'
import { workspacesOf } from '../../cloud/state.ts'
import { callDeskOf, sessionOf } from './CallDesk.ts'
import { measureRecording } from './records.ts'

/** A computer of the account, or its assistant in the cloud. */
function hostOf(world: World, name: string | undefined, device: string) {
  const cloud = workspacesOf(accountOf(world, name)).find(({ hostDeviceId }) => hostDeviceId === device)
  return cloud?.computer ?? computerOf(world, name, device)
}

export const callHostOrders: Orders = {
  /** How a computer treats what calls ask of it; whatever isn't named is as usual again. */
  callHost: order(
    object({
      ...which,
      /** What happens to a task that comes while a turn runs. */
      whenBusy: optional(oneOf('fold', 'queue')),
      /** How long a task lies there before it is read. */
      unreadMs: optional(count),
      /** How long it takes to say whether a task could be taken back. */
      withdrawMs: optional(count),
    }),
    ({ account, device, whenBusy, unreadMs = 200, withdrawMs = 0 }, world) => {
      Object.assign(callDeskOf(hostOf(world, account, device)), { whenBusy, unreadMs, withdrawMs })
    },
  ),

  /** Something that a computer did in the background is done, or has failed. */
  callNews: order(
    object({
      ...which,
      session: text,
      text,
      outcome: optional(oneOf('done', 'failed')),
      key: optional(text),
      callIds: optional(listOf(text)),
    }),
    ({ account, device, session, text: news, outcome = 'done', key = randomUUID(), callIds }, world) => {
      const host = hostOf(world, account, device)
      callDeskOf(host).announce(sessionOf(host, session).id, key, news, outcome, callIds)
    },
    {
      'Tell the call what was done meanwhile': {
        device: 'pc-studio',
        session: 'workspace-main',
        text: '备份跑完了，一共 3.1 GB。',
      },
    },
  ),

  /** The records that calls have left in a conversation, with what can be heard in their recordings. */
  callRecords: order(object({ ...which, session: text }), ({ account, device, session }, world) => {
    const host = hostOf(world, account, device)
    return sessionOf(host, session).messages.flatMap(({ id, content }) => {
      const [part] = content
      if (part?.type !== 'text' || !part.text.startsWith('📞 通话记录')) return []
      const path = /^MEDIA:(.+)$/m.exec(part.text)?.[1]
      return [{ id, text: part.text, ...(path && { recording: measureRecording(host, path) }) }]
    })
  }),

  /** The calls that a computer keeps itself awake for. */
  callLeases: order(object(which), ({ account, device }, world) => {
    const { leases } = callDeskOf(hostOf(world, account, device))
    return [...leases].map(([callId, lease]) => ({ callId, ...lease }))
  }),
}
