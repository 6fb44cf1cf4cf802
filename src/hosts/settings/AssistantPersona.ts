import { errorMessage } from '#relay/errors.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { hostDrafts } from '../hostDrafts.ts'
import type { AskAssistant } from './AssistantAnswer.ts'
import { type PersonaFile, readPersona } from './assistantRecords.ts'

interface PersonaView {
  /** Nothing until it has come, null when the computer can't give it. */
  file?: PersonaFile | null
  /** Differs from the file until it is saved. */
  draft?: string
  isSaving: boolean
  /** How the last save ended. */
  saved?: { error?: string }
}

type Drafts = Pick<typeof hostDrafts, 'get' | 'keep' | 'drop'>

/** Who an assistant is, in the words of its user. */
export class AssistantPersona extends Store<PersonaView> {
  #saves = 0

  constructor(
    private readonly ask: AskAssistant,
    private readonly draftId: string,
    private readonly drafts: Drafts = hostDrafts,
  ) {
    super({ isSaving: false, draft: drafts.get(draftId)?.text })
  }

  load = async () => {
    const saves = this.#saves
    const file = await this.ask('persona.get', {}).then(readPersona, () => undefined)
    // An answer that was under way while something was saved may still tell of the old text.
    if (this.snapshot().isSaving || saves !== this.#saves) return
    this.change({ file: file ?? this.snapshot().file ?? null })
    if (!file || file.text !== this.snapshot().draft) return
    this.#keep(undefined)
    // A save whose answer was lost has arrived after all.
    if (this.snapshot().saved) this.change({ saved: {} })
  }

  type = (text: string) => {
    this.#keep(text === this.snapshot().file?.text ? undefined : text)
    this.change({ saved: undefined })
  }

  /** Takes the computer's text again in place of what was typed. */
  discard = () => {
    this.#keep(undefined)
    this.change({ saved: undefined })
    return this.load()
  }

  save = async () => {
    const { file, draft, isSaving } = this.snapshot()
    if (!file || isSaving || file.truncated || file.state === 'unreadable') return
    const text = draft ?? file.text
    this.#saves++
    this.change({ isSaving: true, saved: undefined })
    const error = await this.ask('persona.save', { text }).then(
      (reply) => {
        const { ok, error } = isRecord(reply) ? reply : {}
        return ok === true ? undefined : (filledText(error) ?? '保存失败')
      },
      (error) => errorMessage(error) || '保存失败',
    )
    if (error) return this.change({ isSaving: false, saved: { error } })
    this.change({ isSaving: false, saved: {}, file: { ...file, text, state: undefined } })
    if ((this.snapshot().draft ?? text) === text) this.#keep(undefined)
  }

  #keep(draft: string | undefined) {
    if (draft === undefined) this.drafts.drop(this.draftId)
    else this.drafts.keep(this.draftId, { text: draft })
    this.change({ draft })
  }
}
