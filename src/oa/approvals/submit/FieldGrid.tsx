import type { ReactNode } from 'react'
import type { OaFormField } from '../../forms/formFields.ts'
import { slotOf } from './entries.ts'
import type { FormFieldProps } from './formFieldProps.ts'
import styles from './submit.module.css'

const short = ['date', 'number', 'select']

interface Props {
  fields: readonly OaFormField[]
  /** The detail row that they belong to. */
  row?: FormFieldProps['row']
  children: (field: OaFormField) => ReactNode
}

/** Fields one below the other; two short ones that follow each other share a line. */
export function FieldGrid({ fields, row, children }: Props) {
  const halves = new Set<number>()
  for (const [at, { kind }] of fields.entries())
    if (short.includes(kind) && short.includes(fields[at + 1]?.kind ?? '') && !halves.has(at))
      halves.add(at).add(at + 1)
  return (
    <div className={styles.fields}>
      {fields.map((field, at) => (
        <div
          key={field.key}
          data-slot={slotOf(field.key, row)}
          className={halves.has(at) ? undefined : styles.wide}
        >
          {children(field)}
        </div>
      ))}
    </div>
  )
}
