import { useLayoutEffect } from 'react'
import { hasTouchKeyboard } from '#ui/keyboard/touchKeyboard.ts'
import { useStore } from '#ui/useStore.ts'
import type { Workbench } from '../Workbench.ts'
import { MemberPicker, type PickerPeople } from './MemberPicker.tsx'
import type { MentionDraft } from './MentionDraft.ts'

interface Props {
  workbench: Workbench
  draft: MentionDraft
  people: PickerPeople
  /** Nobody can be picked now. */
  disabled?: boolean
  /** The text has the focus again, with its caret here if a name was put in. */
  onDone: (caret?: number) => void
}

/** Asks whom an "@" means while one is being typed. */
export function MentionInput({ workbench, draft, people, disabled = false, onDone }: Props) {
  const { mention, mentionQuery } = useStore(draft)
  const isOpen = mention !== undefined && !disabled
  useLayoutEffect(() => {
    // With real keys one types on: the name is looked for.
    if (isOpen && !hasTouchKeyboard())
      document.activeElement?.querySelector('input')?.focus({ preventScroll: true })
  }, [isOpen])
  if (!isOpen) return null
  const close = () => {
    const caret = hasTouchKeyboard() ? undefined : draft.typeSearched()
    draft.closePicker()
    onDone(caret)
  }
  return (
    <MemberPicker
      workbench={workbench}
      people={people}
      query={mentionQuery}
      onQueryChange={draft.setMentionQuery}
      onPick={(person, name) => {
        const caret = draft.pick(name, person)
        if (caret === undefined) close()
        else onDone(caret)
      }}
      onClose={close}
    />
  )
}
