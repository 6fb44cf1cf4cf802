import type { KeptForm } from '#im/data/KeptForm.ts'
import { resultTextMaxChars, resultTitleMaxChars } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { WorkbenchError } from '../../api/workbenchRequest.ts'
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

interface View extends Typed {
  selection: ResultSelection
  /** The version over which the user has begun to write. */
  begun: string
  isBusy: boolean
  /** The relay hasn't taken it. */
  hasFailed: boolean
}

interface Parts {
  selection: ResultSelection
  /** Keeps what is typed while the dialog is closed. */
  kept: KeptForm
  write: (order: ResultOrder) => Promise<unknown>
  /** A result as it is now. */
  readNewest: (id: string) => Promise<WorkbenchResult | undefined>
  close: () => void
}

const shownIn = (selection: ResultSelection): Typed =>
  selection.mode === 'create'
    ? { title: '', text: '' }
    : { title: redactUrls(selection.result.title), text: redactUrls(selection.result.text) }

const versionOf = (selection: ResultSelection) =>
  selection.mode === 'create' ? '' : String(selection.result.revision)

/** What the relay is told, with the addresses whole that the user has seen in part only. */
export function orderFor(selection: ResultSelection, { text, title }: Typed): ResultOrder {
  if (selection.mode === 'create') {
    const { workbenchId } = selection
    return { op: 'create', text, ...(!isBlank(title) && { title }), ...(workbenchId && { workbenchId }) }
  }
  const { id, revision, ...stored } = selection.result
  if (selection.mode === 'delete') return { op: 'delete', id, revision }
  const [whole, wholeTitle] = [restoreUrls(text, stored.text), restoreUrls(title, stored.title)]
  return { op: 'edit', id, revision, text: whole, title: wholeTitle }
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

/** Whether something in it exists nowhere else. */
export function isTouched({ selection, text, title }: View) {
  const shown = shownIn(selection)
  return text !== shown.text || title !== shown.title
}

/** What stands there now, if that has changed since the user began to write something else. */
export function newerWords(view: View): Typed | undefined {
  const { begun, selection } = view
  const isNewer = selection.mode === 'edit' && versionOf(selection) !== begun
  return isNewer && isTouched(view) ? shownIn(selection) : undefined
}

/** A result that is being written, corrected or deleted. */
export class ResultDraft extends Store<View> {
  constructor(private readonly parts: Parts) {
    const { kept, selection } = parts
    const shown = shownIn(selection)
    const { text, title, version } = selection.mode === 'delete' ? {} : kept.read()
    super({
      selection,
      begun: typeof version === 'string' ? version : versionOf(selection),
      title: typeof title === 'string' ? title : shown.title,
      text: typeof text === 'string' ? text : shown.text,
      isBusy: false,
      hasFailed: false,
    })
  }

  type = (typed: Partial<Typed>) => {
    this.change(typed)
    const { begun: version, text, title } = this.snapshot()
    this.parts.kept.write(isTouched(this.snapshot()) ? { text, title, version } : {})
  }

  submit = async () => {
    const { selection, ...typed } = this.snapshot()
    if (typed.isBusy || !canSave(selection, typed)) return
    this.change({ isBusy: true, hasFailed: false })
    try {
      await this.parts.write(orderFor(selection, typed))
      this.parts.kept.write({})
      this.parts.close()
    } catch (error) {
      const isOutdated = error instanceof WorkbenchError && error.status === 409
      this.change({ hasFailed: !(isOutdated && (await this.#showNewest())) })
    }
    this.change({ isBusy: false })
  }

  /** Whoever has seen what others have made of it may save over that. */
  async #showNewest() {
    const { selection } = this.snapshot()
    if (selection.mode === 'create') return false
    const result = await this.parts.readNewest(selection.result.id).catch(() => undefined)
    if (result) this.change({ selection: { ...selection, result } })
    return result !== undefined && newerWords(this.snapshot()) !== undefined
  }

  /** Closes the dialog, but not while the relay is being told. */
  leave = () => {
    if (!this.snapshot().isBusy) this.parts.close()
  }

  /** The same, and nothing that was typed is wanted any more. */
  discard = () => {
    if (this.snapshot().isBusy) return
    this.parts.kept.write({})
    this.parts.close()
  }
}
