import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hostScopeKey } from '#shared/hosts/hostScope.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { lateWord } from '#ui/layers/lateWord.ts'
import { changedElsewhere, hostDraftId, hostDrafts, stillMeant, writtenOver } from '../hostDrafts.ts'
import type { AskAssistant } from './AssistantAnswer.ts'
import { type PersonaFile, readPersona } from './assistantRecords.ts'

interface PersonaView {
  /** Nothing until it has come, null when the computer can't give it. */
  file?: PersonaFile | null
  /** Differs from the file until it is saved. */
  draft?: string
  isSaving: boolean
  /** Another device has changed the file since the draft was begun. */
  isNewer?: boolean
  /** How the last save ended. */
  saved?: { error?: string }
}

/** Writing over it would lose what isn't here. */
export const isLocked = ({ state, truncated }: PersonaFile) => truncated || state === 'unreadable'

type Drafts = Pick<typeof hostDrafts, 'get' | 'keep' | 'drop'>

const openPersonas = perSignIn(() => new Map<string, AssistantPersona>())

/** For a visit to its editor. As long as it is being saved, the next visit has the same. */
export function personaOf(ctl: MultiNodeController, host: string) {
  const open = openPersonas(ctl)
  const place = hostScopeKey(ctl, host, 'workspace') ?? host
  const known = open.get(place)
  if (known?.snapshot().isSaving) return known
  const persona = new AssistantPersona(
    computerOf(ctl, host).command,
    hostDraftId(accountKeyOf(ctl), host, 'persona'),
  )
  open.set(place, persona)
  return persona
}

/** Who an assistant is, in the words of its user. */
export class AssistantPersona extends Store<PersonaView> {
  #saves = 0
  /** On this visit: no news of the file takes it away. */
  #hasTyped = false
  /** The text of the file that the user has read. */
  #seen: string | undefined
  /** What was to be saved last. */
  #sent: Readonly<Record<string, string>> = {}

  constructor(
    private readonly ask: AskAssistant,
    private readonly draftId: string,
    private readonly drafts: Drafts = hostDrafts,
  ) {
    super({ isSaving: false, draft: drafts.get(draftId)?.text })
  }

  /** Answers whether the computer's text has come. */
  load = async () => {
    const saves = this.#saves
    const file = await this.#read()
    // An answer that was under way while something was saved may still tell of the old text.
    if (this.snapshot().isSaving || saves !== this.#saves) return false
    const { draft, file: before, saved } = this.snapshot()
    this.change({ file: file ?? before ?? null })
    if (!file) return false
    if (!before || draft === undefined) this.#seen = file.text
    const isSaved = file.text === draft
    if (isSaved || this.#isOutdated(file)) this.#keep(undefined)
    // A save whose answer was lost has arrived after all.
    if (isSaved && saved) this.change({ saved: {} })
    return true
  }

  #read = () => this.ask('persona.get', {}).then(readPersona, () => undefined)

  /** What was written on an earlier visit gives way to what has come in the place of the old text. */
  #isOutdated({ text }: PersonaFile) {
    return !this.#hasTyped && stillMeant(this.drafts.get(this.draftId) ?? {}, { text }).text === undefined
  }

  type = (text: string) => {
    this.#hasTyped = true
    // While another text is being saved, the old one is a change, too.
    const { file, isSaving } = this.snapshot()
    this.#keep(text === file?.text && !isSaving ? undefined : text)
    this.change({ saved: undefined })
  }

  /** Takes the computer's text in place of what was typed, once it is there. */
  discard = async () => {
    const { draft } = this.snapshot()
    const hasCome = await this.load()
    if (this.snapshot().draft !== draft) return
    if (hasCome) this.#keep(undefined)
    this.change({ saved: hasCome ? undefined : { error: '读取失败' } })
  }

  save = async () => {
    const { file, draft, isSaving } = this.snapshot()
    if (!file || isSaving || isLocked(file)) return
    // The file may say something else by now, and that stays.
    if (draft === undefined) return this.change({ saved: {} })
    this.#saves++
    const known = [this.#seen, this.#sent.text, draft]
    this.#sent = { text: draft }
    const tell = lateWord(tr('人格'))
    this.change({ isSaving: true, saved: undefined })
    const error = (await this.#hasNews(known)) ? changedElsewhere : await this.#send(draft)
    if (error) {
      this.change({ isSaving: false, saved: { error } })
      // The computer may have it all the same.
      await this.load()
      const { saved } = this.snapshot()
      if (saved?.error && this.isLeft) tell(saved.error)
      return
    }
    const { draft: now } = this.snapshot()
    const isAll = now === draft
    const saved = isAll ? {} : undefined
    this.change({ isSaving: false, isNewer: false, saved, file: { ...file, text: draft, state: undefined } })
    this.#keep(isAll ? undefined : now)
  }

  /** Whether another device has changed the file. Then that is shown, and the user may save once more. */
  async #hasNews(known: readonly (string | undefined)[]) {
    const now = await this.#read()
    if (!now || (known.includes(now.text) && !isLocked(now))) return false
    this.#seen = now.text
    this.change({ file: now, isNewer: true })
    this.#keep(this.snapshot().draft)
    return true
  }

  /** Answers what went wrong. */
  #send(text: string) {
    return this.ask('persona.save', { text }).then(
      (reply) => {
        const { ok, error } = isRecord(reply) ? reply : {}
        return ok === true ? undefined : (filledText(error) ?? '保存失败')
      },
      (error) => errorMessage(error) || '保存失败',
    )
  }

  #keep(draft: string | undefined) {
    const { file } = this.snapshot()
    // What stands there now is what the user sees.
    if (draft === undefined) this.#seen = file?.text
    // Another window may have written on.
    if (draft === undefined) this.drafts.drop(this.draftId, { text: this.snapshot().draft ?? '' })
    else this.drafts.keep(this.draftId, writtenOver({ text: draft }, { text: file?.text ?? '' }, this.#sent))
    this.change({ draft, ...(draft === undefined && { isNewer: false }) })
  }
}
