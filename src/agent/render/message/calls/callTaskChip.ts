import type { CallTaskHeader } from '#shared/calls/taskPrompts.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'

/** The number of a call's task, and the earlier one that it takes back or concerns. */
export function callTaskChip({ task, about, withdraws }: CallTaskHeader, tr: Translate): string {
  const other = withdraws ?? about
  if (other === undefined) return `#${task}`
  const concern = tr(withdraws === undefined ? '关于 #{n}' : '撤回 #{n}')
  return `#${task} · ${fillPlaceholders(concern, { n: other })}`
}
