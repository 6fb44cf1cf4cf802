import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { isRecord } from '#shared/records.ts'

type Fields = Readonly<Record<string, unknown>>

const isFilled = (value: unknown) => (typeof value === 'string' || Array.isArray(value)) && value.length > 0

/** What somebody has filled in and not sent yet, by the name of the form, which reads its own fields. */
export const keptForms = (storage: KeyValueStore, account: string) =>
  new KeptDrafts<Fields>({
    storage,
    key: `tovra.im.forms.${JSON.stringify([account])}`,
    read: (value) => (isRecord(value) ? value : undefined),
    clean: (fields) => (Object.values(fields).some(isFilled) ? fields : undefined),
  })

export type KeptForms = ReturnType<typeof keptForms>
