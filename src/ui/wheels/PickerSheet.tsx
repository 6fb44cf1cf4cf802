import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '../kit/Button.tsx'
import type { Close } from '../layers/Over.tsx'
import { Sheet } from '../sheets/Sheet.tsx'
import styles from './wheels.module.css'

interface Props {
  title: string
  close: Close
  /** Takes over what the wheels show. */
  confirm: () => void
  /** In place of "取消": empties the value. */
  clear?: { label: string; onClick: () => void } | undefined
  /** The columns. */
  children: ReactNode
}

/** Wheels with their two buttons, of which each closes the sheet. */
export function PickerSheet({ title, close, confirm, clear, children }: Props) {
  const tr = useTr()
  const closing = (action?: () => void) => () => {
    action?.()
    close()
  }
  return (
    <Sheet
      title={title}
      close={close}
      actions={
        <>
          <Button size="tall" onClick={closing(clear?.onClick)}>
            {clear?.label ?? tr('取消')}
          </Button>
          <Button size="tall" kind="primary" onClick={closing(confirm)}>
            {tr('确定')}
          </Button>
        </>
      }
    >
      <div className={styles.wheels}>{children}</div>
    </Sheet>
  )
}
