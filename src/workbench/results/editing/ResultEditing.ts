import { Over } from '#ui/layers/Over.tsx'
import type { WorkbenchResult } from '../../records/result.ts'
import { spaceScope } from '../../spaces/Spaces.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { resultsOf } from '../Results.ts'
import { keptResultsOf } from './keptResults.ts'
import { isTouched, ResultDraft, type ResultSelection } from './ResultDraft.ts'

/** Where results are made, corrected and deleted; `ResultEditor` draws it. */
export class ResultEditing {
  readonly writing = new Over<ResultDraft>()

  constructor(private readonly workbench: Workbench) {}

  create = () => this.#open({ mode: 'create', ...spaceScope(this.workbench) })

  edit = (result: WorkbenchResult) => this.#open({ mode: 'edit', result })

  remove = (result: WorkbenchResult) => this.#open({ mode: 'delete', result })

  /** The result is gone. Words that exist nowhere else stay, to be taken elsewhere. */
  closeFor = (id: string) => {
    const view = this.writing.snapshot().now?.what.snapshot()
    if (!view || view.selection.mode === 'create' || view.selection.result.id !== id) return
    if (!isTouched(view) && !view.isBusy) this.writing.clear()
  }

  #open(selection: ResultSelection) {
    const { forgetNew, readNewest, readVersion, write } = resultsOf(this.workbench)
    const name = selection.mode === 'create' ? `new ${selection.workbenchId ?? ''}` : selection.result.id
    this.writing.open(
      new ResultDraft({
        selection,
        kept: keptResultsOf(this.workbench),
        name,
        write,
        forgetNew,
        readNewest,
        readVersion,
      }),
    )
  }
}

export const resultEditingOf = perWorkbench((workbench) => new ResultEditing(workbench))
