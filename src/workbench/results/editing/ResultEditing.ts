import { KeptForm } from '#im/data/KeptForm.ts'
import { Store } from '#shared/Store.ts'
import type { WorkbenchResult } from '../../records/result.ts'
import { spaceScope } from '../../spaces/Spaces.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { resultsOf } from '../Results.ts'
import { isTouched, ResultDraft, type ResultSelection } from './ResultDraft.ts'

/** The dialog in which results are made, corrected and deleted; `ResultEditor` draws it. */
export class ResultEditing extends Store<{ draft: ResultDraft | undefined }> {
  constructor(private readonly workbench: Workbench) {
    super({ draft: undefined })
  }

  create = () => this.#open({ mode: 'create', ...spaceScope(this.workbench) })

  edit = (result: WorkbenchResult) => this.#open({ mode: 'edit', result })

  remove = (result: WorkbenchResult) => this.#open({ mode: 'delete', result })

  /** The result is gone. Words that exist nowhere else stay, to be taken elsewhere. */
  closeFor = (id: string) => {
    const { draft } = this.snapshot()
    const view = draft?.snapshot()
    if (!view || view.selection.mode === 'create' || view.selection.result.id !== id) return
    if (!isTouched(view)) draft?.leave()
  }

  #open(selection: ResultSelection) {
    const { conv, signIn, surroundings } = this.workbench
    const { readNewest, write } = resultsOf(this.workbench)
    const what = selection.mode === 'create' ? selection.workbenchId : selection.result.id
    const draft: ResultDraft = new ResultDraft({
      selection,
      kept: new KeptForm(surroundings.keyValue, signIn.me, `result ${conv} ${what ?? ''}`),
      write,
      readNewest,
      close: () => {
        if (this.snapshot().draft === draft) this.change({ draft: undefined })
      },
    })
    this.change({ draft })
  }
}

export const resultEditingOf = perWorkbench((workbench) => new ResultEditing(workbench))
