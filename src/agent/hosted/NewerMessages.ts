import { type TopChatMessage, textOfTopChat } from './records.ts'

const isSameText = (one: TopChatMessage, other: TopChatMessage) =>
  one.role === other.role && textOfTopChat(one).trim() === textOfTopChat(other).trim()

/** Messages that are in sight and that an answer, asked for before them, doesn't hold. Questions are numbered. */
export class NewerMessages {
  /** The last question that came too early for each; endless for a message that is still on its way. */
  readonly #tooEarly = new Map<string, number>()

  add = (id: string, lastQuestion: number) => void this.#tooEarly.set(id, lastQuestion)

  addLeaving = (id: string) => this.add(id, Number.POSITIVE_INFINITY)

  remove = (id: string) => void this.#tooEarly.delete(id)

  isLeaving = ({ id }: TopChatMessage) => this.#tooEarly.get(id) === Number.POSITIVE_INFINITY

  /** The answer, with what has come since it was asked for. */
  complete(
    answer: readonly TopChatMessage[],
    question: number,
    shown: readonly TopChatMessage[],
  ): readonly TopChatMessage[] {
    const known = new Set(shown.map(({ id }) => id))
    const arrived = answer.filter(({ id }) => !known.has(id))
    const answered = new Set(answer.map(({ id }) => id))
    const newer = shown.filter(
      (message) =>
        (this.#tooEarly.get(message.id) ?? 0) >= question &&
        !answered.has(message.id) &&
        // The relay has it under its own id.
        !arrived.some((other) => isSameText(other, message)),
    )
    for (const [id, last] of this.#tooEarly) if (last < question) this.#tooEarly.delete(id)
    return [...answer, ...newer]
  }
}
