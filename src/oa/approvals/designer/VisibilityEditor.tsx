/*
 * Edits who may start a kind: all members, or a choice of members, departments and roles. It keeps
 * no state: each tick builds a new Visibility from value and hands it to onChange, so the owner of
 * the draft must pass the result back. Scope is shown only for a restricted kind.
 */
import { useTr } from '#i18n/locale.ts'
import {
  isDeletedMember,
  type OaDepartment,
  type OaMember,
  type OaRole,
  oaMemberKey,
} from '#shared/office/members.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { namesApart } from '../../people/memberRules.ts'
import { FormPart } from '../FormPart.tsx'
import { Choice } from '../fields/Choice.tsx'
import styles from './designer.module.css'
import type { Visibility } from './typeDraft.ts'

interface Props {
  value: Visibility
  members: readonly OaMember[]
  departments: readonly OaDepartment[]
  disabled: boolean
  onChange: (value: Visibility) => void
}

/** Who may start an approval of a kind. */
export function VisibilityEditor(props: Props) {
  const { value, disabled, onChange } = props
  const tr = useTr()
  // Switching the scope changes only the all flag, so the chosen lists survive a change to
  // everybody and are back when the kind is restricted again.
  return (
    <Section title={tr('谁能发起')}>
      <p className={styles.note}>{tr('管理员始终可见；历史审批单权限不受影响。')}</p>
      <Choice
        label={tr('可见范围')}
        value={value.all ? 'all' : 'some'}
        options={[
          { value: 'all', label: tr('全体成员') },
          { value: 'some', label: tr('仅指定范围') },
        ]}
        disabled={disabled}
        onChange={(scope) => onChange({ ...value, all: scope === 'all' })}
      />
      {!value.all && <Scope {...props} />}
    </Section>
  )
}

function Scope({ value, members, departments, disabled, onChange }: Props) {
  const tr = useTr()
  const people = members.filter((member) => !isDeletedMember(member))
  const nameOf = namesApart(people)
  // Chosen names without a member row get no checkbox in the lists below; these give them one, so
  // that they can be removed. Departments work alike.
  const goneMembers = value.members.filter((name) => members.every(({ username }) => username !== name))
  const goneDepartments = value.departments.filter((id) => departments.every((row) => row.id !== id))
  const roles: { value: OaRole; label: string }[] = [
    { value: 'member', label: tr('普通成员') },
    { value: 'admin', label: tr('管理员') },
    { value: 'owner', label: tr('所有者') },
  ]
  // One builder serves the three lists; the type parameter ties the item to its list, and key
  // defaults to the item where the caller gives none.
  const box = <List extends 'departments' | 'members' | 'roles'>(
    list: List,
    item: Visibility[List][number],
    label: string,
    key: string = item,
  ) => {
    const chosen: readonly string[] = value[list]
    // Taking the item out first keeps it from being listed twice: with a and b chosen, ticking c
    // gives a, b, c, and unticking a gives b.
    const rest = chosen.filter((other) => other !== item)
    return (
      <Checkbox
        key={key}
        checked={chosen.includes(item)}
        disabled={disabled}
        onChange={(isChosen) => onChange({ ...value, [list]: isChosen ? [...rest, item] : rest })}
      >
        {label}
      </Checkbox>
    )
  }
  const gone = (name: string) => `${name}（${tr('已失效，点击移除')}）`
  return (
    <Card>
      <FormPart className={styles.scope}>
        {goneMembers.map((name) => box('members', name, gone(name), `member ${name}`))}
        {goneDepartments.map((id) => box('departments', id, gone(id), `department ${id}`))}
        <Field label={tr('指定成员')}>
          <div className={styles.people}>
            {people.map((member, at) =>
              box('members', member.username, nameOf(member), oaMemberKey(member, at)),
            )}
          </div>
        </Field>
        <Field label={tr('指定部门')}>
          <div className={styles.people}>
            {departments.map(({ id, name }) => box('departments', id, name))}
          </div>
        </Field>
        <Field label={tr('指定角色')}>
          <div className={styles.people}>{roles.map((role) => box('roles', role.value, role.label))}</div>
        </Field>
      </FormPart>
    </Card>
  )
}
