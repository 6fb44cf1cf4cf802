import type { Answer } from '#relay/http/askRelay.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { sameJson } from '#shared/sameJson.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'
import { splitSubAccountName } from './memberNames.ts'
import { parseSubAccountList } from './memberRecords.ts'

/** A member as it is asked for. */
export interface NewMember {
  name: string
  password: string
  quotaMonthly: number
  note: string
}

const limit = 50

/** Makes members. One whose answer got lost is known by its name, which the relay gives only once. */
export function memberMaker({ ask }: Pick<Asker, 'ask'>) {
  async function idsOf(name: string) {
    const reply = await ask('GET', `/account/subs?q=${encodeURIComponent(name)}&limit=${limit}&offset=0`)
    if (!reply?.ok) throw new Error(reply?.error)
    const { subs } = parseSubAccountList(reply.ok, { limit, offset: 0 })
    return subs.filter(({ username }) => splitSubAccountName(username).name === name).map(({ id }) => id)
  }
  const making = new LostAnswer<NewMember>({
    find: ({ what }) => idsOf(what.name),
    // When the line broke browsers ask once more, and find the name taken by the very member.
    isOpen: (reply) => isUncertain(reply) || reply.status === 409,
  })

  /** Fails when nobody can tell what came of the last try. */
  return async (body: NewMember): Promise<Answer | undefined> => {
    if (sameJson(await making.arrived(), body)) return { ok: {} }
    const earlier = await idsOf(body.name)
    return making.send({ what: body, earlier }, () => ask('POST', '/account/subs', { body }))
  }
}
