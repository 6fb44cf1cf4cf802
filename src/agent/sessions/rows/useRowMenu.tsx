import { useId, useState } from 'react'
import { useLongPress } from '#ui/gestures/useLongPress.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Menu, type MenuItem } from '#ui/kit/Menu.tsx'

const holdMs = 480

interface Props {
  label: string
  items: () => readonly MenuItem[]
}

/**
 * The menu of a row: its button, and what makes a long press on the row open it too. The row's name takes `nameId`, so
 * that the buttons of all rows don't sound alike.
 */
export function useRowMenu({ label, items }: Props) {
  const nameId = useId()
  const [button, setButton] = useState<Element | null>(null)
  const [isOpen, setOpen] = useState(false)
  const hold = useLongPress(() => setOpen(true), holdMs)
  return {
    hold,
    nameId,
    menu: (
      <>
        <IconButton
          ref={setButton}
          icon="dots"
          tone="faint"
          label={label}
          aria-describedby={nameId}
          aria-haspopup="menu"
          aria-expanded={isOpen}
          onClick={() => setOpen(true)}
        />
        {isOpen && button && (
          <Menu label={label} items={items()} anchor={button} close={() => setOpen(false)} />
        )}
      </>
    ),
  }
}
