import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { Form } from './login/Form.tsx'
import { FormError } from './login/FormError.tsx'
import styles from './SheetForm.module.css'

interface Props {
  title: string
  /** What its last button says; `danger` for one that destroys. */
  action: string
  danger?: boolean
  /** Why it wasn't done, translated. */
  error: string
  busy: boolean
  disabled?: boolean
  onSubmit: () => void
  close: Close
  children: ReactNode
}

/** A sheet that changes something about an account. It stays until that is done or has failed, for it tells of it. */
export function SheetForm(props: Props) {
  const { title, action, danger, error, busy, disabled = false, onSubmit, close, children } = props
  const tr = useTr()
  return (
    <Sheet title={title} close={close} mayClose={() => !busy}>
      <Form label={title} focus="first" onSubmit={() => !busy && !disabled && onSubmit()}>
        <FormFields waits={busy} className={styles.fields}>
          {children}
        </FormFields>
        <FormError text={error} />
        <div className={styles.pair}>
          <Button size="tall" disabled={busy} onClick={close}>
            {tr('取消')}
          </Button>
          <Button
            type="submit"
            kind={danger ? 'danger' : 'primary'}
            size="tall"
            busy={busy}
            disabled={disabled}
          >
            {action}
          </Button>
        </div>
      </Form>
    </Sheet>
  )
}
