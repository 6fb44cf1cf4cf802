import { tr } from '#i18n/locale.ts'
import { uploadWholeFile } from '#media/upload/uploadWholeFile.ts'
import { systemClock } from '#platform/clock.ts'
import { randomId } from '#platform/randomId.ts'
import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import type { OaApprovalType } from '../../approvalType.ts'
import { type FormValues, formValue } from '../../forms/computedFields.ts'
import { isEmptyFormValue } from '../../forms/decimals.ts'
import type { Organisation } from '../../Organisation.ts'
import {
  type Computed,
  computeEntries,
  type Entries,
  type FormFile,
  firstEntries,
  isUntouched,
  slotOf,
} from './entries.ts'
import { FileSending, type UnsentFile, type UploadFailure } from './FileSending.ts'
import { Filing } from './Filing.ts'
import { formToSend, type Gap, gapsIn } from './formRequest.ts'
import { entriesFor, type KeptForm, keptFormsOf, type LostFiling } from './keptForms.ts'
import { type LinkableApproval, linkedAmount } from './linkable.ts'
import { type UnsentFiles, unsentFilesOf } from './unsentFiles.ts'

export const mostFiles = 6
const mostCharacters = 8000
/** The relay forgets files after some days, unless an approval names them. */
const trustedMs = 2 * 86_400_000

export interface ApprovalFormView extends Entries {
  computed: Computed
  /** Why files aren't at the relay, by their keys. Those without an id or a failure are on their way. */
  failures: ReadonlyMap<string, UploadFailure>
  isSubmitting: boolean
  error: string
  /** It may have been filed: what was filled in stays until somebody has looked. */
  isUnconfirmed: boolean
  /** What the error is about, if it keeps the form from being filed. */
  gap?: Gap | undefined
}

/** Whether the organisation leaves it to whoever files such an approval who decides about it. */
export const choosesApprovers = ({ flow: { rules = [], steps } }: OaApprovalType) =>
  steps.length === 0 && rules.length === 0

export const isAmount = ({ key, kind }: { key: string; kind: string }) =>
  key === 'amount' && kind === 'number'

const unsentIn = (files: Entries['files']) =>
  [...files].flatMap(([slot, rows]) =>
    rows.flatMap(({ id, key, name }): UnsentFile[] => (id ? [] : [{ key, name, slot }])),
  )

export const isUploading = ({ failures, files }: ApprovalFormView) =>
  unsentIn(files).some(({ key }) => !failures.has(key))

/** Whether files may still arrive by themselves. */
export const awaitsFiles = ({ failures, files }: ApprovalFormView) =>
  unsentIn(files).some(({ key }) => failures.get(key)?.unanswered ?? !failures.has(key))

const changed = <Value>(map: ReadonlyMap<string, Value>, key: string, value: Value) =>
  new Map(map).set(key, value)

interface Surroundings {
  drafts?: KeptDrafts<KeptForm>
  upload?: typeof uploadWholeFile
  unsent?: UnsentFiles
  /** When to store what is being typed; the answer calls it off. */
  later?: (run: () => void) => () => void
}

const atOnce = (run: () => void) => {
  run()
  return () => {}
}

/** One approval that is being filled in, from its first letter until it is filed. */
export class ApprovalForm extends Store<ApprovalFormView> {
  readonly #drafts: KeptDrafts<KeptForm>
  readonly #unsent: UnsentFiles
  readonly #sending: FileSending
  readonly #later: typeof atOnce
  readonly #id: string
  #filing!: Filing
  #forgetKeeping = () => {}
  /** What is shown, as the phone has it. */
  #kept: KeptForm | undefined
  #lost: LostFiling | undefined
  #over = new AbortController()
  /** The amount was typed, so that linked approvals leave it alone. */
  #hasOwnAmount = false

  constructor(
    readonly organisation: Organisation,
    /** As it was when the form was opened. */
    readonly type: OaApprovalType,
    /** What an earlier approval held. */
    private readonly seed?: FormValues,
    {
      drafts = keptFormsOf(organisation.ctl),
      later = atOnce,
      unsent = unsentFilesOf(organisation.signIn.me),
      upload = uploadWholeFile,
    }: Surroundings = {},
  ) {
    const entries = firstEntries(type.fields, seed)
    super({
      ...entries,
      computed: computeEntries(type.fields, entries),
      failures: new Map(),
      isSubmitting: false,
      error: '',
      isUnconfirmed: false,
    })
    this.#id = JSON.stringify([organisation.id, type.id, seed])
    this.#drafts = drafts
    this.#unsent = unsent
    this.#sending = new FileSending({
      ctl: organisation.ctl,
      kept: unsent,
      upload,
      ended: this.#fileEnded,
    })
    this.#later = later
    this.#goOn(drafts.get(this.#id))
  }

  /** Nobody needs it any more. */
  discard = () => {
    this.#forgetKeeping()
    this.#kept = undefined
    this.#drafts.drop(this.#id)
    void this.#sending.send([])
  }

  /** Whatever is under way ends when the form is left; its files go on when it is open again. */
  readonly whileOpen = () => {
    if (this.#over.signal.aborted) this.#over = new AbortController()
    const unfollow = this.#drafts.subscribe(this.#follow)
    this.#renewFiles()
    void this.#sendFiles()
    return () => {
      unfollow()
      this.#over.abort()
      void this.#sending.send([])
      const wanted = () => [...this.#drafts.all().values()].flatMap(({ files }) => [...files.values()].flat())
      void this.#unsent.tidy(() => new Set(wanted().map(({ key }) => key)))
    }
  }

  setText = (key: string, text: string) => {
    if (this.type.fields.some((field) => field.key === key && isAmount(field)))
      this.#hasOwnAmount = !isEmptyFormValue(text)
    this.#enter({ values: { ...this.snapshot().values, [key]: text } }, this.#later)
  }

  setCell = (group: string, id: number, key: string, text: string) => {
    const rows = this.#rowsOf(group).map((row) =>
      row.id === id ? { id, cells: { ...row.cells, [key]: text } } : row,
    )
    this.#enter({ rows: changed(this.snapshot().rows, group, rows) }, this.#later)
  }

  addRow = (group: string) => {
    const rows = this.#rowsOf(group)
    const id = (rows.at(-1)?.id ?? 0) + 1
    this.#enter({ rows: changed(this.snapshot().rows, group, [...rows, { id, cells: {} }]) })
  }

  removeRow = (group: string, id: number) => {
    const { files, rows } = this.snapshot()
    const others = this.#rowsOf(group).filter((row) => row.id !== id)
    const itsFiles = slotOf('', { group, id })
    this.#enter({
      rows: changed(rows, group, others),
      files: new Map([...files].filter(([slot]) => !slot.startsWith(itsFiles))),
    })
    void this.#sendFiles()
  }

  setLinks = (key: string, chosen: readonly LinkableApproval[]) => {
    const links = changed(this.snapshot().links, key, chosen)
    const { values } = this.snapshot()
    const isFilled = !this.#hasOwnAmount && this.type.fields.some(isAmount)
    this.#enter({ links, ...(isFilled && { values: { ...values, amount: linkedAmount(links.values()) } }) })
  }

  setApprovers = (approvers: readonly string[]) => this.#enter({ approvers })

  removeFile = (slot: string, key: string) => {
    const { files } = this.snapshot()
    const others = (files.get(slot) ?? []).filter((file) => file.key !== key)
    this.#enter({ files: changed(files, slot, others) })
    void this.#sendFiles()
  }

  /** Files stay in their field whatever becomes of them, until somebody takes them out. Settles once each was tried. */
  addFiles = async (slot: string, chosen: readonly File[]) => {
    const { files, isSubmitting } = this.snapshot()
    if (chosen.length === 0 || isSubmitting) return
    const before = files.get(slot) ?? []
    const room = mostFiles - before.length
    if (room <= 0) return this.change({ error: tr('每个附件字段最多 6 个文件') })
    const added = chosen.slice(0, room).map((file) => ({ file, key: randomId() }))
    const rows = added.map(({ file: { name }, key }) => ({ key, name }))
    this.change({ error: chosen.length > room ? tr('每个附件字段最多 6 个文件，超出部分未上传。') : '' })
    this.#enter({ files: changed(files, slot, [...before, ...rows]) })
    for (const { file, key } of added) this.#sending.keep(key, file)
    await this.#sendFiles()
  }

  retryFile = (key: string) => this.#tryAgain((failed) => failed === key)

  /** Nobody has to ask for what only lacked a line. */
  sendAgain = () => this.#tryAgain((_, { unanswered = false }) => unanswered)

  /** Whether it is filed. */
  submit = async (): Promise<boolean> => {
    this.#renewFiles()
    const entries = this.snapshot()
    if (entries.isSubmitting || isUploading(entries)) return false
    const [gap] = this.#gaps(entries)
    if (gap) {
      this.change({ error: gap.message, gap })
      return false
    }

    const form = formToSend(this.type.fields, entries)
    const chooses = choosesApprovers(this.type)
    this.change({ isSubmitting: true, error: '', isUnconfirmed: false, gap: undefined })
    const { signal } = this.#over
    const trouble = await this.#filing.send({ form, ...(chooses && { approvers: entries.approvers }) })
    if (!trouble && !this.#isWrittenOn) this.discard()
    if (signal.aborted) return false
    const { isUnconfirmed = false, text = '' } = trouble ?? {}
    this.change({ isSubmitting: false, error: text, isUnconfirmed })
    return !trouble
  }

  /** Another window of the app has written on while this one files the form: that is another approval. */
  get #isWrittenOn() {
    const kept = this.#drafts.get(this.#id)
    return kept !== undefined && kept !== this.#kept
  }

  /** Another window of the app has written on; or it has filed the form, which mustn't leave once more from here. */
  #follow = () => {
    const kept = this.#drafts.get(this.#id)
    if (kept !== this.#kept && !this.snapshot().isSubmitting) this.#goOn(kept)
  }

  #goOn(kept: KeptForm | undefined) {
    const { organisation, seed, type } = this
    const entries = kept ? entriesFor(type.fields, kept) : firstEntries(type.fields, seed)
    const amount = formValue(kept ? entries.values : (seed ?? {}), 'amount')
    this.#hasOwnAmount = Boolean(amount) && amount !== linkedAmount(entries.links.values())
    this.#kept = kept
    this.#lost = kept?.lost
    const keep = (lost: LostFiling | undefined) => {
      this.#lost = lost
      if (this.#isWrittenOn) this.#drafts.keep(this.#id, { ...this.#drafts.get(this.#id)!, lost })
      else this.#keep()
    }
    this.#filing = new Filing({ organisation, type: type.id, lost: kept?.lost, keep })
    const computed = computeEntries(type.fields, entries)
    this.change({ ...entries, computed, error: '', isUnconfirmed: false, gap: undefined })
  }

  *#gaps(entries: Entries): Generator<Gap> {
    const { type } = this
    yield* gapsIn(type.fields, entries)
    if (choosesApprovers(type) && entries.approvers.length === 0)
      yield { message: tr('请选择审批人(按审批顺序点选)') }
    if ([...JSON.stringify(formToSend(type.fields, entries))].length > mostCharacters)
      yield { message: tr('表单内容最多 8000 字') }
  }

  #tryAgain(isMeant: (key: string, failure: UploadFailure) => boolean) {
    const { failures } = this.snapshot()
    this.change({ failures: new Map([...failures].filter(([key, failure]) => !isMeant(key, failure))) })
    return this.#sendFiles()
  }

  /** Receipts may be collected for weeks: those that the relay may have forgotten go there once more. */
  #renewFiles() {
    const { files, isSubmitting } = this.snapshot()
    const isOld = ({ at }: FormFile) => at !== undefined && systemClock.now() - at > trustedMs
    if (isSubmitting || ![...files.values()].flat().some(isOld)) return
    const renewed = ([slot, rows]: [string, readonly FormFile[]]) =>
      [slot, rows.map((file) => (isOld(file) ? { key: file.key, name: file.name } : file))] as const
    this.#enter({ files: new Map([...files].map(renewed)) })
    void this.#sendFiles()
  }

  #sendFiles() {
    const { failures, files } = this.snapshot()
    return this.#sending.send(unsentIn(files).filter(({ key }) => !failures.has(key)))
  }

  readonly #fileEnded = ({ key, slot }: UnsentFile, how: { id: string } | UploadFailure) => {
    const { failures, files } = this.snapshot()
    // Another window may have brought it, taken it out or filed the form meanwhile.
    if (!unsentIn(files).some((file) => file.key === key)) return
    if ('error' in how) return this.change({ failures: changed(failures, key, how) })
    const rows = files
      .get(slot)!
      .map((file) => (file.key === key ? { ...file, id: how.id, at: systemClock.now() } : file))
    this.#enter({ files: changed(files, slot, rows) })
  }

  #rowsOf = (group: string) => this.snapshot().rows.get(group) ?? []

  #enter(changes: Partial<Entries>, keepIt = atOnce) {
    const entries = { ...this.snapshot(), ...changes }
    const { error, gap } = entries
    const isComputed = changes.values || changes.rows
    const isFilled = gap && ![...this.#gaps(entries)].some((one) => sameJson(one, gap))
    this.change({
      ...changes,
      ...(isComputed && { computed: computeEntries(this.type.fields, entries) }),
      ...(isFilled && { error: error === gap.message ? '' : error, gap: undefined }),
    })
    this.#forgetKeeping()
    this.#forgetKeeping = keepIt(() => this.#keep())
  }

  #keep() {
    const { approvers, files, links, rows, values } = this.snapshot()
    const entries = { approvers, files, links, rows, values }
    if (isUntouched(entries) && !this.#lost) return this.discard()
    this.#kept = { ...entries, fields: JSON.stringify(this.type.fields), lost: this.#lost }
    this.#drafts.keep(this.#id, this.#kept)
  }
}
