/*
 * Draws one entry of an approval's form as a term and its value: text, attachments or a group of
 * rows. A group calls `FormFieldValue` again for each field of each row, so the kinds are told
 * apart in one place at every depth. Missing attachments and empty groups show a dash, which keeps
 * their label in the list.
 */
import { useTr } from '#i18n/locale.ts'
import { isRecord } from '#shared/records.ts'
import { LongText } from '#ui/texts/LongText.tsx'
import { rmbUppercase } from '../../forms/capitals.ts'
import { formValue } from '../../forms/computedFields.ts'
import type { OfficeViewProps } from '../../OfficeView.ts'
import type { OaApproval } from '../approval.ts'
import { formFieldText, type OaFormEntry } from '../form/formDisplay.ts'
import { ApprovalAttachment } from './ApprovalAttachment.tsx'
import styles from './FormFieldValue.module.css'

interface Props extends Pick<OfficeViewProps, 'organisation'> {
  entry: OaFormEntry
  /**
   * Attachments look up their name and size in `files` by id; groups pass this on unchanged to
   * their fields.
   */
  approval: Pick<OaApproval, 'files' | 'id'>
}

/** One value of an approval's form, in a list of them. */
export function FormFieldValue(props: Props) {
  const { entry } = props
  // A group goes its own way because its value is a nested list, with a label styled as a heading.
  if (entry.kind === 'group') return <GroupValue {...props} />
  return (
    <>
      <dt className={styles.label}>{entry.label}</dt>
      <dd className={styles.value} data-kind={entry.kind}>
        {entry.kind === 'image' || entry.kind === 'file' ? <Files {...props} /> : <Words entry={entry} />}
      </dd>
    </>
  )
}

/** With these somebody could put words of their own where others stand. */
const wideGaps = /[^\S\n]{2,}/g

function Words({ entry }: Pick<Props, 'entry'>) {
  const tr = useTr()
  const { key, value } = entry
  // Only the field with the key `amount` gets the second line with the sum in capitals, and only
  // if `rmbUppercase` returns something for its value.
  const capitals = key === 'amount' && rmbUppercase(value)
  // Two or more blanks in a row shrink to one space, but line breaks stay: "a", three spaces and
  // "b" become "a b", while a single tab is left as it is.
  const text = formFieldText(entry, tr).replace(wideGaps, ' ')
  return (
    <>
      <div className={styles.words}>
        <LongText text={text} tr={tr} />
      </div>
      {capitals && <small className={styles.capitals}>{capitals}</small>}
    </>
  )
}

function Files({ entry, approval, organisation }: Props) {
  const tr = useTr()
  // Ids become strings before the duplicates go, as they serve as keys of `files` and of the React
  // list: [7, "7", 8] gives "7" and "8". A value that isn't a list counts as no files.
  const ids = Array.isArray(entry.value) ? [...new Set(entry.value.map(String))] : []
  if (ids.length === 0) return '—'
  return (
    <span className={styles.files} data-kind={entry.kind}>
      {ids.map((id) => {
        // An id without an entry in `files` still gets its attachment, with size 0 and the general
        // name 附件. An empty name falls back to the same word.
        const { name, size } = approval.files.get(id) ?? { name: '', size: 0 }
        return (
          <ApprovalAttachment
            key={id}
            organisation={organisation}
            approval={approval.id}
            file={id}
            name={name || tr('附件')}
            size={size}
            isPicture={entry.kind === 'image'}
          />
        )
      })}
    </span>
  )
}

/**
 * `entry` is split off so that the remaining props can be spread onto the fields, each of which
 * gets an entry of its own.
 */
function GroupValue({ entry, ...props }: Props) {
  const tr = useTr()
  // Something other than a list is treated like an empty one and ends in the dash below.
  const rows: readonly unknown[] = Array.isArray(entry.value) ? entry.value : []
  if (rows.length === 0) {
    return (
      <>
        <dt className={styles.label}>{entry.label}</dt>
        <dd className={styles.value}>—</dd>
      </>
    )
  }
  // Rows are numbered from 1. One that isn't a record is read as an empty record, so its fields
  // are still listed under their labels and the numbers of later rows don't shift.
  return (
    <>
      <dt className={styles.group}>{entry.label}</dt>
      <dd className={styles.rows}>
        {rows.map((row, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the rows of a filed form stay as they are.
          <section key={at} className={styles.row}>
            <h4 className={styles.number}>
              {tr('明细')} {at + 1}
            </h4>
            <dl className={styles.facts}>
              {entry.fields?.map((field) => (
                <FormFieldValue
                  key={field.key}
                  {...props}
                  entry={{ ...field, value: formValue(isRecord(row) ? row : {}, field.key) }}
                />
              ))}
            </dl>
          </section>
        ))}
      </dd>
    </>
  )
}
