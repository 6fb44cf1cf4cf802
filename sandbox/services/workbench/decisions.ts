/*
 * Takes the approval or refusal of work that waits for a colleague's owner. The work is looked up
 * by its own id and its card, checked for its state and its owner, and then handed to decide,
 * alone or with the rest of its batch.
 */
import { Decline, type Endpoints, signedIn } from '../../core/endpoint.ts'
import { object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { ownerOf } from './participants.ts'
import { groupOf, workbenchOf } from './state.ts'
import { decide } from './work.ts'

export const decisionEndpoints: Endpoints = {
  /** The owner of a colleague lets it work for somebody, or doesn't. */
  'POST /app/im/result-work': signedIn(
    {
      body: object({
        conv: text,
        id: text,
        taskId: text,
        op: oneOf('approve', 'deny'),
        scope: optional(oneOf('batch')),
      }),
    },
    (visit) => {
      const { account, body, say, world } = visit
      const chat = groupOf(visit, body.conv)
      const { works } = workbenchOf(chat)
      const named = works.find(({ cardId, id }) => id === body.taskId && cardId === body.id)
      if (!named) throw new ShapeError(`there is no work ${body.taskId} on ${body.id}`)
      // Work that is gone becomes cancelled only now, when somebody decides on it, and so falls
      // into the next check.
      if (named.isGone) named.state = 'cancelled'
      // A second decision on the same work ends here with a plain answer instead of an error.
      if (named.state !== 'awaiting') return { unavailable: true }
      if (ownerOf(chat, named.worker) !== account.name)
        throw new Decline(403, say('只有同事的主人可以决定', 'Only the owner of this colleague can decide'))
      // This is falsy without a scope or when the work has no batch, and then the named work alone
      // is decided.
      const batch = body.scope && named.batch?.id
      // In a batch of three where one has already started, approving decides the two that still
      // wait.
      for (const work of works)
        if (work === named || (batch && work.batch?.id === batch && work.state === 'awaiting'))
          decide(world, chat, work, body.op === 'approve')
      return {}
    },
  ),
}
