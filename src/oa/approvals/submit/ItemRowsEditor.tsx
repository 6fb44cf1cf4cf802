/*
 * Shows the rows of a detail group as numbered cards, each with a grid of simple fields, and lets
 * the user add and remove rows. It takes only the row ids from the form; the fields inside read
 * and write their own cells by group and row id. Adding and removing go through the form and are
 * disabled during submission.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OaFormField } from '../../forms/formFields.ts'
import { FormPart } from '../FormPart.tsx'
import type { ApprovalForm } from './ApprovalForm.ts'
import { FieldGrid } from './FieldGrid.tsx'
import { rowRange } from './formRequest.ts'
import styles from './ItemRowsEditor.module.css'
import { SimpleField } from './SimpleField.tsx'

interface Props {
  form: ApprovalForm
  group: OaFormField
}

/** The rows of a detail group. */
export function ItemRowsEditor({ form, group }: Props) {
  const { fields = [], key, label, required } = group
  const tr = useTr()
  // Bounds for the buttons: with min 1 a single row can't be deleted, and at max rows the add
  // button is disabled.
  const { max, min } = rowRange(group)
  // Joined to a string, which compares by value: typing in a cell leaves "1,3" equal to "1,3",
  // while a mapped array would be new on each read.
  const ids = useStore(form, ({ rows }) => (rows.get(key) ?? []).map(({ id }) => id).join())
  const locked = useStore(form, (view) => view.isSubmitting)
  // The check for an empty string matters, as ''.split(',') gives one empty item, which Number
  // turns into a row 0 that doesn't exist.
  const rows = ids ? ids.split(',').map(Number) : []
  return (
    <Field label={label} required={required}>
      <div className={styles.rows}>
        {rows.map((id, at) => (
          <Card key={id}>
            <div className={styles.head}>
              <h3 className={styles.title}>
                {tr('明细')} {at + 1}
              </h3>
              <IconButton
                icon="trash"
                tone="dim"
                label={`${tr('删除明细')} ${at + 1}`}
                disabled={locked || rows.length <= min}
                onClick={() => form.removeRow(key, id)}
              />
            </div>
            <FormPart className={styles.cells}>
              <FieldGrid fields={fields} row={{ group: key, id }}>
                {(field) => <SimpleField form={form} field={field} row={{ group: key, id }} />}
              </FieldGrid>
            </FormPart>
          </Card>
        ))}
        <div className={styles.add}>
          <Button
            kind="text"
            icon="plus"
            wide
            disabled={locked || rows.length >= max}
            onClick={() => form.addRow(key)}
          >
            {tr('增加明细')}（{rows.length}/{max}）
          </Button>
        </div>
      </div>
    </Field>
  )
}
