import { hostDraftId, hostDrafts } from '#hosts/hostDrafts.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import { useStore } from '#ui/useStore.ts'

/**
 * What somebody has chosen and typed for a move and not sent yet. It outlives the sheet and the app; what they agree to
 * and to whom they give something ends with the sheet.
 */
export class Choices {
  readonly #id: string

  constructor(ctl: Parameters<typeof accountKeyOf>[0], ...place: string[]) {
    this.#id = hostDraftId(accountKeyOf(ctl), 'moving', ...place)
  }

  get = (name: string): string | undefined => hostDrafts.get(this.#id)?.[name]

  set = (fields: Readonly<Record<string, string>>) =>
    hostDrafts.keep(this.#id, { ...hostDrafts.get(this.#id), ...fields })

  /** Taken with what is sent. The answer forgets that, and nothing that was chosen since, be it in another window. */
  sending() {
    const sent = hostDrafts.get(this.#id)
    return () => void (sent && hostDrafts.drop(this.#id, sent))
  }
}

/** One of them, kept true. */
export const useChoice = (choices: Choices, name: string) => useStore(hostDrafts, () => choices.get(name))
