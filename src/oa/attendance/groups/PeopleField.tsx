/*
 * Lets people be chosen in a picker or added by department, with the parent holding the list. Both
 * ways keep to `mostPeople`: the picker gets it as its limit, and `withDepartment` refuses a
 * result above it. Only whether the department list is unfolded is state here.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { OaMemberPicker } from '#people/picker/OaMemberPicker.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../../Organisation.ts'
import { activePeople } from '../../people/memberRules.ts'
import { mostPeople, withDepartment } from './attendanceForm.ts'
import styles from './groups.module.css'

interface Props {
  organisation: Organisation
  title: string
  value: readonly string[]
  onChange: (people: readonly string[]) => void
  onError: (error: string) => void
}

/** Chooses people one by one, or a whole department at once. */
export function PeopleField({ organisation, title, value, onChange, onError }: Props) {
  const tr = useTr()
  const { departments, members } = useStore(organisation)
  const [open, setOpen] = useState(false)
  // A department is added whole or not at all: with 195 chosen, ten new people would make 205, so
  // the list stays as it is. Those chosen already count once. Success reports an empty error, so
  // that an earlier message needn't linger.
  const addDepartment = (id: string) => {
    const people = withDepartment(value, members, id)
    onError(people ? '' : tr('最多选择200人'))
    if (people) onChange(people)
  }
  return (
    <div className={styles.people}>
      <OaMemberPicker
        members={activePeople(members)}
        value={value}
        onChange={onChange}
        title={title}
        limit={mostPeople}
        ordered={false}
      />
      {departments.length > 0 && (
        <Button kind="text" size="small" chevron aria-expanded={open} onClick={() => setOpen(!open)}>
          {tr('按部门选择现有人员')}
        </Button>
      )}
      {open && (
        <div className={styles.chips}>
          {departments.map(({ id, name }) => (
            <Chip key={id} icon="plus" onClick={() => addDepartment(id)}>
              {name}
            </Chip>
          ))}
        </div>
      )}
    </div>
  )
}
