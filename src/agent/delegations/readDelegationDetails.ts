import { filledText } from '#shared/records.ts'
import { splitImFileRefs } from '#shared/transcript/attachments/attachments.ts'

/** What the computer says of the call that handed a task to a colleague. */
export interface DelegationDetails {
  /** Empty when it never got as far as the relay. */
  id: string
  name: string
  title?: string
  task: string
  files: readonly string[]
  /** The colleague sits on another computer. */
  isRemote: boolean
  /** How the hand-over went. */
  delivery: string
}

export function readDelegationDetails(details: Readonly<Record<string, unknown>>): DelegationDetails {
  const { body, refs } = splitImFileRefs(filledText(details.task) ?? '')
  return {
    id: filledText(details.delegationId) ?? '',
    name: filledText(details.colleagueName) ?? '',
    title: filledText(details.colleagueTitle),
    task: body,
    files: refs,
    isRemote: details.route === 'remote',
    delivery: filledText(details.delivery) ?? '',
  }
}
