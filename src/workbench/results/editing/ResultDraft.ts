import type { KeptDrafts } from '#shared/KeptDrafts.ts'
import { resultTextMaxChars, resultTitleMaxChars } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { isGone, WorkbenchError } from '../../api/workbenchRequest.ts'
import type { ResultOrder, WorkbenchResult } from '../../records/result.ts'
import { redactUrls } from '../../texts/redactUrls.ts'
import { restoreUrls } from '../../texts/restoreUrls.ts'

/** What is done in the dialog. */
export type ResultSelection =
  /** In the space that was shown, where the relay knows spaces. */
  { mode: 'create'; workbenchId?: string | undefined } | { mode: 'edit' | 'delete'; result: WorkbenchResult }

interface Typed {
  title: string
  text: string
}

/** What somebody has written. A field that they haven't changed follows the result. */
export interface KeptResult extends Partial<Typed> {
  /** The version over which they have begun; 0 for a new result. */
  begun: number
}

interface View extends Typed {
  selection: ResultSelection
  begun: KeptResult['begun']
  isBusy: boolean
  /** The relay hasn't taken it. */
  hasFailed: boolean
  /** The result isn't there any more, or not for this user. */
  isGone: boolean
}

interface Parts {
  selection: ResultSelection
  /** Keeps what is typed while the dialog is closed, by this name. */
  kept: Pick<KeptDrafts<KeptResult>, 'drop' | 'get' | 'keep' | 'subscribe'>
  name: string
  write: (order: ResultOrder) => Promise<unknown>
  /** What was written for a new result is given up, though the relay may have it. */
  forgetNew: () => Promise<unknown>
  /** A result as it is now. */
  readNewest: (id: string) => Promise<WorkbenchResult | undefined>
  /** As it was; nothing when there is none any more. */
  readVersion: (id: string, revision: number) => Promise<Typed | undefined>
}

const shownIn = (selection: ResultSelection): Typed =>
  selection.mode === 'create'
    ? { title: '', text: '' }
    : { title: redactUrls(selection.result.title), text: redactUrls(selection.result.text) }

const versionOf = (selection: ResultSelection) =>
  selection.mode === 'create' ? 0 : selection.result.revision

/**
 * What the relay is told, with the addresses whole that the user has seen in part only, be it in the version that is
 * there now or in the one over which they have begun.
 */
export function orderFor(selection: ResultSelection, { text, title }: Typed, begun?: Typed): ResultOrder {
  if (selection.mode === 'create') {
    const { workbenchId } = selection
    return { op: 'create', text, ...(!isBlank(title) && { title }), ...(workbenchId && { workbenchId }) }
  }
  const { id, revision, ...stored } = selection.result
  if (selection.mode === 'delete') return { op: 'delete', id, revision }
  const whole = restoreUrls(text, stored.text, begun?.text)
  return { op: 'edit', id, revision, text: whole, title: restoreUrls(title, stored.title, begun?.title) }
}

export const isTooLong = ({ text, title }: Typed) =>
  countCodePoints(title) > resultTitleMaxChars || countCodePoints(text) > resultTextMaxChars

export function canSave(selection: ResultSelection, typed: Typed) {
  if (selection.mode === 'delete') return true
  const hasFile = selection.mode === 'edit' && selection.result.attachment !== undefined
  const hasText = hasFile || !isBlank(typed.text)
  const hasTitle = selection.mode === 'create' || !isBlank(typed.title)
  return hasText && hasTitle && !isTooLong(typed)
}

/** What of it exists nowhere else. */
function changedIn({ selection, text, title }: View): Partial<Typed> {
  const shown = shownIn(selection)
  return { ...(title !== shown.title && { title }), ...(text !== shown.text && { text }) }
}

const writtenIn = (view: View): KeptResult => ({ ...changedIn(view), begun: view.begun })

export const isTouched = (view: View) => Object.keys(changedIn(view)).length > 0

/** What stands there now, if that has changed since the user began to write something else. */
export function newerWords(view: View): Typed | undefined {
  const { begun, selection } = view
  const isNewer = selection.mode === 'edit' && versionOf(selection) !== begun
  return isNewer && isTouched(view) ? shownIn(selection) : undefined
}

/** A result that is being written, corrected or deleted. */
export class ResultDraft extends Store<View> {
  constructor(private readonly parts: Parts) {
    const { kept, name, selection } = parts
    const written = selection.mode === 'delete' ? undefined : kept.get(name)
    super({
      selection,
      begun: versionOf(selection),
      ...shownIn(selection),
      ...written,
      isBusy: false,
      hasFailed: false,
      isGone: false,
    })
  }

  protected override whileHeard() {
    return this.parts.kept.subscribe(this.#follow)
  }

  /** Another window of the app may have written on, or saved it. */
  #follow = () => {
    const { kept, name } = this.parts
    const view = this.snapshot()
    const { begun, isBusy, selection } = view
    const written = kept.get(name)
    if (isBusy || selection.mode === 'delete' || sameJson(written ?? { begun }, writtenIn(view))) return
    this.change({ begun: versionOf(selection), ...shownIn(selection), ...written })
  }

  type = (typed: Partial<Typed>) => {
    this.change(typed)
    const view = this.snapshot()
    if (isTouched(view)) this.parts.kept.keep(this.parts.name, writtenIn(view))
    else this.discard()
  }

  /** Whether the relay has taken it. */
  submit = async (): Promise<boolean> => {
    const { selection, ...typed } = this.snapshot()
    if (typed.isBusy || typed.isGone || !canSave(selection, typed)) return false
    this.change({ isBusy: true, hasFailed: false })
    const { kept, name } = this.parts
    const sent = kept.get(name)
    try {
      await this.parts.write(orderFor(selection, typed, await this.#begunOver()))
      // Another window of the app may have written on meanwhile.
      if (sameJson(kept.get(name), sent)) this.discard()
      return true
    } catch (error) {
      const isOutdated = error instanceof WorkbenchError && error.status === 409
      if (selection.mode !== 'create' && isGone(error)) this.change({ isGone: true })
      else this.change({ hasFailed: !(isOutdated && (await this.#showNewest())) })
      return false
    } finally {
      this.change({ isBusy: false })
    }
  }

  async #begunOver() {
    const { begun, selection } = this.snapshot()
    if (selection.mode !== 'edit' || begun === versionOf(selection)) return undefined
    return this.parts.readVersion(selection.result.id, begun)
  }

  /** Whoever has seen what others have made of it may save over that. */
  async #showNewest() {
    const { selection } = this.snapshot()
    if (selection.mode === 'create') return false
    const result = await this.parts.readNewest(selection.result.id).catch(() => undefined)
    if (result) {
      const newest = { ...selection, result }
      this.change({ selection: newest, ...shownIn(newest), ...changedIn(this.snapshot()) })
    }
    return result !== undefined && newerWords(this.snapshot()) !== undefined
  }

  /** Nothing that was typed is wanted any more. */
  discard = () => {
    this.parts.kept.drop(this.parts.name)
    if (this.snapshot().selection.mode === 'create') void this.parts.forgetNew()
  }
}
