import { useStore } from '#ui/useStore.ts'
import { peopleOf } from '../people/People.ts'
import type { Workbench } from '../Workbench.ts'
import type { PickerPeople } from './MemberPicker.tsx'

/** Those who can be picked in a workbench; with `includesSelf` the user is one of them. */
export function usePickerPeople(workbench: Workbench, { includesSelf = false } = {}): PickerPeople {
  const people = peopleOf(workbench)
  const members = useStore(people, (view) => view.members)
  const status = useStore(people, (view) => view.status)
  return {
    members: includesSelf ? members.map(({ self: _, ...member }) => member) : members,
    isLoading: status === 'loading',
    hasFailed: status === 'error',
    retry: () => void people.retry(),
  }
}
