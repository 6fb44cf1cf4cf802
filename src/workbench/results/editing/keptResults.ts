import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { finiteNumber, isRecord } from '#shared/records.ts'
import { keptNotesKey } from '../../discussion/KeptNotes.ts'
import { perWorkbench } from '../../Workbench.ts'
import type { KeptResult } from './ResultDraft.ts'

function readResult(value: unknown): KeptResult | undefined {
  if (!isRecord(value)) return undefined
  const { begun, text, title } = value
  return {
    begun: finiteNumber(begun) ?? 0,
    ...(typeof title === 'string' && { title }),
    ...(typeof text === 'string' && { text }),
  }
}

/** What is being written into results, by their ids, or by the space of a new one. It outlives the page. */
export const keptResultsOf = perWorkbench(
  ({ conv, signIn, surroundings }) =>
    new KeptDrafts({
      storage: surroundings.keyValue,
      key: keptNotesKey(signIn.me, conv, 'results'),
      read: readResult,
      clean: (draft) => draft,
    }),
)
