/*
 * Opens the one dialog in which a result is created, edited or deleted, and joins its draft to the
 * kept words and to the relay. On the way in, texts are rewritten for people; on the way out, an
 * order gets a space that still exists and words fit for others. Drafts are kept by name, so
 * opening the same thing again brings back what was typed.
 */
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { Over } from '#ui/layers/Over.tsx'
import { peopleOf } from '../../people/People.ts'
import type { ResultOrder, WorkbenchResult } from '../../records/result.ts'
import { homeOf, spaceScope } from '../../spaces/Spaces.ts'
import { perWorkbench, type Workbench } from '../../Workbench.ts'
import { resultsOf } from '../Results.ts'
import { keptResultsOf } from './keptResults.ts'
import { isTouched, ResultDraft, type ResultSelection } from './ResultDraft.ts'

/**
 * Keeps the drafts of new results apart from those of existing ones, which go by the result's id.
 * For the space 'trip' the name is 'new trip', for the default one just 'new ' with its space.
 */
const newPrefix = 'new '

/** What an AI has written may lead into the folders of somebody's computer. */
const forPeople = (result: WorkbenchResult): WorkbenchResult => ({
  ...result,
  title: replyForPeople(result.title),
  text: replyForPeople(result.text),
})

/** Where results are made, corrected and deleted; `ResultEditor` draws it. */
export class ResultEditing {
  readonly writing = new Over<ResultDraft>()

  constructor(private readonly workbench: Workbench) {}

  create = () => this.#open({ mode: 'create', ...spaceScope(this.workbench) })

  edit = (result: WorkbenchResult) => this.#open({ mode: 'edit', result: forPeople(result) })

  remove = (result: WorkbenchResult) => this.#open({ mode: 'delete', result })

  /** The result is gone. Words that exist nowhere else stay, to be taken elsewhere. */
  closeFor = (id: string) => {
    const view = this.writing.snapshot().now?.what.snapshot()
    if (!view || view.selection.mode === 'create' || view.selection.result.id !== id) return
    // A draft that is being sent is left alone too: its own answer decides what becomes of the
    // dialog.
    if (!isTouched(view) && !view.isBusy) this.writing.clear()
  }

  #open(selection: ResultSelection) {
    const { forgetNew, readNewest, readVersion, write } = resultsOf(this.workbench)
    const name =
      selection.mode === 'create' ? this.#nameOfNew(selection.workbenchId ?? '') : selection.result.id
    this.writing.open(
      new ResultDraft({
        selection,
        kept: keptResultsOf(this.workbench),
        name,
        // The space is looked up when the order is sent, not when the dialog opens, because it may
        // be deleted while somebody writes.
        write: (order) => write(this.#forGroup(this.#rehoused(order))),
        forgetNew,
        readNewest: async (id) => {
          const newest = await readNewest(id)
          return newest && forPeople(newest)
        },
        readVersion,
      }),
    )
  }

  /** What was written for a space that is gone by now is gone on with in the default one. */
  #nameOfNew(space: string) {
    const kept = keptResultsOf(this.workbench)
    const own = newPrefix + space
    // The search below is only for the default space, and only while that has no draft of its own;
    // otherwise one draft would hide another.
    if (space || kept.has(own)) return own
    const isHomeless = (name: string) => {
      const former = name.slice(newPrefix.length)
      return name.startsWith(newPrefix) && homeOf(this.workbench, former) !== former
    }
    return [...kept.snapshot().drafts.keys()].find(isHomeless) ?? own
  }

  #rehoused = (order: ResultOrder): ResultOrder =>
    'workbenchId' in order && order.workbenchId
      ? { ...order, workbenchId: homeOf(this.workbench, order.workbenchId) }
      : order

  #forGroup = (order: ResultOrder): ResultOrder => {
    // A deletion has no words to rewrite.
    if (!('text' in order)) return order
    const { forOthers } = peopleOf(this.workbench)
    return { ...order, text: forOthers(order.text), ...(order.title && { title: forOthers(order.title) }) }
  }
}

export const resultEditingOf = perWorkbench((workbench) => new ResultEditing(workbench))
