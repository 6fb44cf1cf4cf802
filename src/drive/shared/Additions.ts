import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { LostAnswer } from '#shared/sync/LostAnswer.ts'

interface Addition {
  /** The ids of those like it that are there now; an answer that is none when that can't be read. */
  listed: () => Promise<readonly string[] | Answer | undefined>
  add: () => Promise<Answer | undefined>
}

/** A relay that has done it already may know no more what is asked for. */
const isOpen = (answer: { status?: number }) => isUncertain(answer) || answer.status === 404

/** Adds what the relay would add again when it is asked again, and nothing before it is known what is there. */
export class Additions {
  readonly #sendings = new Map<string, LostAnswer<true>>()

  /** `name` tells it from everything else that is added. */
  async add(name: string, { add, listed }: Addition): Promise<Answer | undefined> {
    const find = async () => {
      const now = await listed()
      if (!Array.isArray(now)) throw new Error('The list can’t be read.')
      return now
    }
    const sending = this.#sendings.get(name) ?? new LostAnswer<true>({ find, isOpen })
    const hasArrived = await sending.arrived().catch(() => null)
    if (hasArrived === null) return { error: tr('网络错误') }
    if (hasArrived) return { ok: {} }
    const earlier = await listed()
    if (!Array.isArray(earlier)) return earlier as Answer | undefined
    this.#sendings.set(name, sending)
    const answer = await sending.send({ what: true, earlier }, add)
    if (!sending.isInDoubt) this.#sendings.delete(name)
    return answer
  }
}

/** Those of one sign-in: what is in doubt stays so when its screen is left. */
export const additionsFor = perSignIn(() => new Additions())
