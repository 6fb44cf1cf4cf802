import type { KeptForm } from '#im/data/KeptForm.ts'
import { resultTextMaxChars, resultTitleMaxChars } from '#shared/results/limits.ts'
import { Store } from '#shared/Store.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import type { ResultOrder, WorkbenchResult } from '../../records/result.ts'
import { redactUrls, restoreUrls } from '../../texts/redactUrls.ts'

/** What is done in the dialog. */
export type ResultSelection =
  /** In the space that was shown, where the relay knows spaces. */
  { mode: 'create'; workbenchId?: string | undefined } | { mode: 'edit' | 'delete'; result: WorkbenchResult }

interface Typed {
  title: string
  text: string
}

interface View extends Typed {
  isBusy: boolean
  /** The relay hasn't taken it. */
  hasFailed: boolean
}

interface Parts {
  selection: ResultSelection
  /** Keeps what is typed while the dialog is closed. */
  kept: KeptForm
  write: (order: ResultOrder) => Promise<unknown>
  close: () => void
}

const shownIn = (selection: ResultSelection): Typed =>
  selection.mode === 'create'
    ? { title: '', text: '' }
    : { title: redactUrls(selection.result.title), text: redactUrls(selection.result.text) }

/** What was typed over an older version isn't shown over a newer one. */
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

/** A result that is being written, corrected or deleted. */
export class ResultDraft extends Store<View> {
  readonly selection: ResultSelection
  readonly #shown: Typed

  constructor(private readonly parts: Parts) {
    const { kept, selection } = parts
    const shown = shownIn(selection)
    const { text, title, version } = selection.mode === 'delete' ? {} : kept.read()
    const isSame = version === versionOf(selection)
    super({
      title: isSame && typeof title === 'string' ? title : shown.title,
      text: isSame && typeof text === 'string' ? text : shown.text,
      isBusy: false,
      hasFailed: false,
    })
    this.selection = selection
    this.#shown = shown
  }

  /** Something in it exists nowhere else. */
  get isTouched() {
    const { text, title } = this.snapshot()
    return text !== this.#shown.text || title !== this.#shown.title
  }

  type = (typed: Partial<Typed>) => {
    this.change(typed)
    const { text, title } = this.snapshot()
    this.parts.kept.write(this.isTouched ? { text, title, version: versionOf(this.selection) } : {})
  }

  submit = async () => {
    const typed = this.snapshot()
    if (typed.isBusy || !canSave(this.selection, typed)) return
    this.change({ isBusy: true, hasFailed: false })
    try {
      await this.parts.write(orderFor(this.selection, typed))
      this.parts.kept.write({})
      this.parts.close()
    } catch {
      this.change({ hasFailed: true })
    }
    this.change({ isBusy: false })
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
