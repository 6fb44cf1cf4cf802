import { tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { type KeyedRequest, type OnceOnly, requestKeys } from '#shared/RequestKeys.ts'
import { isForwardConfirmed, isForwardOutcomeUnknown } from './forwardReplies.ts'

type Post = (bodyWithId: object) => Promise<Answer>

/** One part of a forward for as long as it isn't finished. */
interface Part {
  body: object
  request: KeyedRequest
  hasArrived: boolean
}

/**
 * Gives each part of a forward one id, however often it is tried, so that the relay never delivers it twice. What isn't
 * finished outlives the app: whoever sends the same again is asked first.
 */
export class ForwardLedger {
  readonly #parts = new Map<string, Part>()

  constructor(
    private readonly recover: (bodyChanged: boolean) => Promise<boolean>,
    private readonly isCurrent: () => boolean = () => true,
    private readonly keys = requestKeys,
  ) {}

  /** Whoever gave no certain answer gets the words of the first try again. */
  async send(what: OnceOnly, body: object, post: Post): Promise<Answer> {
    if (!this.isCurrent()) return signInChanged()
    const name = JSON.stringify(what)
    const part = this.#parts.get(name) ?? (await this.#begin(what, body))
    if (!this.isCurrent()) return signInChanged()
    if (!part) return { error: 'forward_recovery_required' }
    if (part.hasArrived) return { ok: { ok: true } }
    this.#parts.set(name, part)
    const reply = await post({ ...part.body, id: part.request.key })
    if (isForwardConfirmed(reply)) {
      part.hasArrived = true
      part.request.done()
    } else if (reply.ok) {
      return { error: 'Response not confirmed' }
    } else if (!isForwardOutcomeUnknown(reply)) {
      this.#parts.delete(name)
      part.request.settle()
    }
    return reply
  }

  /** Nothing when the user doesn't want to go on with an earlier forward. */
  async #begin(what: OnceOnly, body: object): Promise<Part | undefined> {
    const open = await this.keys.open(what, body)
    if (open && !(await this.recover(open === 'other'))) return undefined
    if (!this.isCurrent()) return undefined
    const request = await this.keys.begin(what, body)
    return { body: { ...body }, request, hasArrived: request.isDone }
  }

  /** The whole forward has succeeded: the same may be sent again. */
  finishConfirmed() {
    for (const [name, { hasArrived, request }] of this.#parts) {
      if (!hasArrived) continue
      this.#parts.delete(name)
      request.settle()
    }
  }
}

const signInChanged = () => ({ error: tr('登录账号已切换，消息未发送'), status: 401 })
