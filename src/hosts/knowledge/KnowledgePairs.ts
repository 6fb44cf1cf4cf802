import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { changedElsewhere, hostDrafts, writtenOver } from '../hostDrafts.ts'
import type { KnowledgeCommand } from './knowledgeBaseScope.ts'
import { type KnowledgeQa, readQa } from './knowledgeRecords.ts'
import { SureAdditions } from './SureAdditions.ts'

interface PairsView {
  /** Nothing until they have come. */
  pairs?: readonly KnowledgeQa[]
  error?: unknown
  /** What the form is about: a pair, or a new one. */
  edited?: KnowledgeQa | 'new' | undefined
  /** What is written there is on its way. */
  isSaving: boolean
  /** What another device has changed since the user began to write over it. */
  newer: readonly QaField[]
}

export type QaField = 'question' | 'answer'
type QaTexts = Pick<KnowledgeQa, QaField>

const textsOf = ({ answer, question }: QaTexts) => ({ question, answer })

/** Names a pair that is being written; a new one has no id yet. */
type DraftId = (pairId: string) => string

/** Those with something under way. */
const busy = new Map<string, KnowledgePairs>()

/** For a visit. Whoever left while something was being done finds it so, and can't order it a second time. */
export function pairsOf(call: KnowledgeCommand, kbId: string, draftId: DraftId) {
  const known = busy.get(draftId(''))
  if (!known) return new KnowledgePairs(call, kbId, draftId)
  known.call = call
  return known
}

/** The questions and answers of one knowledge base. */
export class KnowledgePairs extends Store<PairsView> {
  #loads = 0
  #orders = 0
  /** What the pair in the form was last to become. */
  #sent: QaTexts | undefined
  /** Why the last order wasn't carried out, which no reading changes. */
  #refusal: unknown
  readonly #additions = new SureAdditions({
    known: () => this.snapshot().pairs ?? [],
    read: () => this.#read(),
    draftId: (name) => this.draftId(name),
  })

  constructor(
    public call: KnowledgeCommand,
    private readonly kbId: string,
    private readonly draftId: DraftId,
  ) {
    super({ isSaving: false, newer: [] })
  }

  /** Opens the form, or closes it. */
  edit = (edited: KnowledgeQa | 'new' | undefined) => {
    this.#sent = undefined
    this.#refusal = undefined
    this.change({ edited, newer: [] })
  }

  /** Answers with them, if they have come; a later reading may be the one that is shown. */
  load = async () => {
    const load = ++this.#loads
    try {
      const pairs = await this.#read()
      if (load === this.#loads) this.change({ pairs, error: this.#refusal })
      return pairs
    } catch (error) {
      if (load === this.#loads) this.change({ pairs: this.snapshot().pairs ?? [], error })
    }
  }

  #read = async () => readQa(await this.call('kb.qaList', { kbId: this.kbId }))

  /** Changes the pair, or adds one; true once the computer has it. */
  save = async (typed: QaTexts, pair?: KnowledgeQa) => {
    const { question } = typed
    let texts = textsOf(typed)
    const isIt = (row: KnowledgeQa) => row.question === texts.question && row.answer === texts.answer
    const place = this.draftId(pair?.id ?? '')
    const sent = hostDrafts.get(place)
    this.change({ isSaving: true })
    const isDone = await this.#do(
      question,
      async () => {
        if (pair) {
          texts = await this.#takeNews(texts, pair)
          this.#sent = texts
          return this.call('kb.qaUpdate', { id: pair.id, ...texts, tags: pair.tags })
        }
        const add = () => this.call('kb.qaAdd', { kbId: this.kbId, ...texts })
        return this.#additions.add(JSON.stringify([question, texts.answer]), isIt, add)
      },
      (pairs) => pair !== undefined && pairs.some((row) => row.id === pair.id && isIt(row)),
    )
    if (isDone && sent) hostDrafts.drop(place, sent)
    this.change({ isSaving: false, ...(isDone && { edited: undefined }) })
    return isDone
  }

  /** What was left alone is sent as it is by now; what another device has written in place of the rest is read first. */
  async #takeNews(typed: QaTexts, pair: KnowledgeQa): Promise<QaTexts> {
    const now = (await this.#read()).find(({ id }) => id === pair.id)
    if (!now) return typed
    const { edited } = this.snapshot()
    const read = [edited === 'new' ? undefined : (edited ?? pair), typed, this.#sent]
    const isTyped = (field: QaField) => typed[field] !== pair[field]
    const newer = (['question', 'answer'] as const).filter(
      (field) => isTyped(field) && !read.some((known) => known?.[field] === now[field]),
    )
    if (newer.length === 0)
      return {
        question: isTyped('question') ? typed.question : now.question,
        answer: isTyped('answer') ? typed.answer : now.answer,
      }
    const place = this.draftId(pair.id)
    const written = hostDrafts.get(place)
    if (written) hostDrafts.keep(place, writtenOver(written, textsOf(now)))
    this.change({ edited: now, newer })
    throw new Error(changedElsewhere)
  }

  delete = ({ id, question }: KnowledgeQa) =>
    this.#do(
      question,
      () => this.call('kb.qaDelete', { id }),
      (pairs) => pairs.every((row) => row.id !== id),
    )

  async #do(
    question: string,
    order: () => Promise<unknown>,
    isDone: (pairs: readonly KnowledgeQa[]) => boolean,
  ) {
    const tell = lateWord(question)
    const place = this.draftId('')
    this.#orders++
    this.#refusal = undefined
    busy.set(place, this)
    const error = await order().then(
      () => undefined,
      (error: unknown) => error,
    )
    // What the computer has done without a word shows in its list, and so does what somebody else was faster with.
    const now = await this.load()
    if (--this.#orders === 0) busy.delete(place)
    if (error === undefined || (now && isDone(now))) return true
    this.#refusal = error
    if (this.isLeft) tell(error)
    else this.change({ error })
    return false
  }
}
