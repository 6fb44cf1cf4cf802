/*
 * Shows chosen accounts in a field and opens a sheet to change them. The caller holds the choice:
 * each tap in the sheet sends a whole new list through `onChange`, and the button there merely
 * closes it. Both parts work from one candidate list, made from the offered members and, if
 * wanted, the department's leader.
 */
import { useTr } from '#i18n/locale.ts'
import { departmentLeader, isDeletedMember, type OaMember, oaMemberKey } from '#shared/office/members.ts'
import { repeated } from '#shared/text/repeated.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import styles from './OaMemberPicker.module.css'

interface Props {
  /** Whom the caller offers. */
  members: readonly OaMember[]
  /** The chosen account names, in the order in which they were tapped. */
  value: readonly string[]
  /**
   * Gets the complete new list, not the difference; the caller must pass it back as `value` for
   * the tap to show.
   */
  onChange: (value: string[]) => void
  title: string
  /** Offers the leader of the department too, as `departmentLeader`. */
  dynamic?: boolean
  disabled?: boolean
  /**
   * 20 when left out. It stops further additions, while those already chosen can still be removed.
   */
  limit?: number
  /** Without an order no places are shown, and only people are offered. */
  ordered?: boolean
}

/**
 * `key` tells rows apart, whereas a choice goes by `username`.
 */
interface Candidate {
  key: string
  username: string
  realName: string
  deptName: string
  jobTitle: string
  agent: boolean
}

/** Shows the chosen people of an organisation, and opens a sheet to choose them. */
export function OaMemberPicker(props: Props) {
  const { disabled = false, dynamic = false, members, ordered = true, title, value } = props
  const tr = useTr()
  const choosing = useOver()
  // Chosen like a person: `value` then holds `departmentLeader` in the place of an account name.
  const leader = { username: departmentLeader, realName: tr('部门主管'), deptName: '', jobTitle: '' }
  const candidates: Candidate[] = [
    ...(dynamic ? [{ ...leader, key: departmentLeader, agent: false }] : []),
    ...members
      .map((member, at) => ({ ...member, key: oaMemberKey(member, at) }))
      .filter((member) => !isDeletedMember(member) && (ordered || !member.agent)),
  ]
  const names = new Map(candidates.map(({ realName, username }) => [username, realName || username]))
  // Names shared by several accounts, among all candidates and not just the chosen. With two
  // people called Li, the field shows "1. Li (li1)" rather than "1. Li".
  const namesakes = repeated(names.values())
  const chosen = value.map((username, at) => {
    // Someone no longer offered appears under the bare account name.
    const name = names.get(username) ?? username
    const whole = namesakes.has(name) ? `${name} (${username})` : name
    return ordered ? `${at + 1}. ${whole}` : whole
  })
  return (
    <>
      <button
        type="button"
        className={styles.field}
        aria-haspopup="dialog"
        disabled={disabled}
        onClick={() => choosing.open(true)}
      >
        <span className={styles.words}>
          <span className={styles.title}>{title}</span>{' '}
          <span className={chosen.length > 0 ? undefined : styles.none}>
            {chosen.join('、') || tr('请选择')}
          </span>
        </span>
        <Icon name="chevronRight" size={16} />
      </button>
      <Opened over={choosing}>
        {(_, close) => <Choice {...props} ordered={ordered} candidates={candidates} close={close} />}
      </Opened>
    </>
  )
}

interface ChoiceProps extends Props {
  candidates: readonly Candidate[]
  close: Close
}

function Choice(props: ChoiceProps) {
  const { candidates, close, disabled, limit = 20, onChange, ordered, title, value } = props
  const tr = useTr()
  const search = useSearchBox()
  const wanted = search.applied.toLowerCase()
  // The fields are joined with spaces, so a search can run across two neighbours: "ann sales"
  // finds a real name Ann in the department Sales. An empty search finds everybody.
  const found = candidates.filter(({ deptName, jobTitle, realName, username }) =>
    [username, realName, deptName, jobTitle].join(' ').toLowerCase().includes(wanted),
  )
  const { count, end } = useGrowingCount(wanted)
  // Chosen accounts that no candidate carries, such as members who left, or agents when `ordered`
  // is false. They count towards the limit and have no row of their own, so they are listed first,
  // whatever the search, to be tapped away.
  const gone = value.filter((name) => !candidates.some(({ username }) => username === name))
  // Removing keeps the order of the rest and adding puts the account last, so the places shown in
  // the field move up by themselves.
  const toggle = (username: string) =>
    onChange(value.includes(username) ? value.filter((name) => name !== username) : [...value, username])
  return (
    <Sheet title={title} close={close} tall actions={<Button onClick={close}>{tr('完成')}</Button>}>
      <div className={styles.search}>
        <SearchField {...search.inputProps} placeholder={tr('搜索:姓名 / 部门 / 职位')} keepsFocus />
      </div>
      <p className={styles.hint}>
        {tr(ordered ? '按选择顺序排列；再次点选可移除。' : '仅选择现有真人成员；再次点选可移除。')}
      </p>
      <div className={styles.rows}>
        {gone.map((username) => (
          <Row
            key={`gone:${username}`}
            title={`${username} · ${tr('移除')}`}
            leads="nowhere"
            disabled={disabled}
            onClick={() => toggle(username)}
          />
        ))}
        {found.slice(0, count).map(({ agent, deptName, jobTitle, key, realName, username }) => {
          // Decides whether a full list blocks this row: at 20 of 20, chosen rows still react and
          // the others are disabled.
          const isChosen = value.includes(username)
          // The account is noted when the title shows a real name instead. It is left out for the
          // leader, whose `username` is no real account.
          const account = realName && username !== departmentLeader && username
          return (
            <Row
              key={key}
              title={`${realName || username}${agent ? ' AI' : ''}`}
              note={[account, deptName, jobTitle].filter(Boolean).join(' · ')}
              selected={isChosen}
              disabled={disabled || (!isChosen && value.length >= limit)}
              onClick={() => toggle(username)}
            />
          )
        })}
        <div ref={end} />
      </div>
      {found.length === 0 && (
        <p ref={tellNews} className={styles.empty}>
          {tr('没有匹配项')}
        </p>
      )}
    </Sheet>
  )
}
