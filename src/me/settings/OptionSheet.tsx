/*
 * Draws options as rows with the current one marked, either bare, for a sheet with parts of its
 * own, or in a titled sheet that closes on a choice. No choice is kept here: the row whose id
 * equals the caller's current is the selected one.
 */
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './OptionSheet.module.css'

interface Option<Id> {
  id: Id
  /** Comes translated, as does the note below it. */
  label: string
  note?: string
}

interface OptionsProps<Id> {
  options: readonly Option<Id>[]
  current: Id
  /** One is being saved. */
  disabled?: boolean
  onChoose: (id: Id) => void
}

/**
 * An undefined id is allowed and gets the empty string as its React key.
 */
export const Options = <Id extends string | number | undefined>({
  options,
  current,
  disabled,
  onChoose,
}: OptionsProps<Id>) => (
  <div className={styles.options}>
    {options.map(({ id, label, note }) => (
      <Row
        key={id ?? ''}
        title={label}
        note={note}
        selected={id === current}
        disabled={disabled}
        onClick={() => onChoose(id)}
      />
    ))}
  </div>
)

/** A choice that holds at once. */
export const OptionSheet = <Id extends string | number | undefined>({
  title,
  close,
  onChoose,
  ...choice
}: OptionsProps<Id> & { title: string; close: Close }) => (
  <Sheet title={title} close={close}>
    <Options
      {...choice}
      onChoose={(id) => {
        // The sheet closes without waiting for anything the choice sets going.
        onChoose(id)
        close()
      }}
    />
  </Sheet>
)
