/*
 * Lets a manager pick the member of the roster to whom one payslip belongs. The applied search
 * text, the members and the rows of the month go into a ranking, whose result is drawn bit by bit
 * as the count grows. A pick is only handed on through `onBind`: the sheet neither binds nor
 * closes by itself then, so the caller decides whether it stays open after a failure.
 */
import { useTr } from '#i18n/locale.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import { cellsApart } from './certainRows.ts'
import { type OaPayslipRow, rankRosterCandidates } from './payslip.ts'
import styles from './payslipSheets.module.css'

interface Props {
  organisation: Organisation
  payslip: OaPayslipRow
  rows: readonly OaPayslipRow[]
  /**
   * Stops the picking only; the search stays usable.
   */
  disabled: boolean
  close: Close
  onBind: (username: string) => void
}

/** Whose payslip it is, when the name on the sheet doesn't tell. */
export function BindingSheet({ organisation, payslip, rows, disabled, close, onBind }: Props) {
  const tr = useTr()
  // `detail.isReady` tells an empty roster from one that hasn't come yet, which the text for an
  // empty result depends on.
  const { detail, members } = useStore(organisation)
  const search = useSearchBox()
  const found = rankRosterCandidates(members, search.applied, rows)
  // Of 300 found, only the first `count` become rows; the empty element behind them carries `end`,
  // and so has to stay last in the list.
  const { count, end } = useGrowingCount(search.applied)
  // Trimmed, so that a search for mere blanks isn't answered with "no match" for nothing visible.
  const wanted = search.applied.trim()
  return (
    <Sheet
      title={`${payslip.name} · ${tr('把这一条绑给名册里的谁')}`}
      subtitle={cellsApart(payslip, rows)}
      wrapsTitle
      tall
      close={close}
    >
      <div className={styles.content}>
        <SearchField {...search.inputProps} placeholder={tr('搜真名或账号')} keepsFocus />
        <p className={styles.note}>
          {tr('名册里除 AI 同事之外都能选;没设真名的按账号名列出')} · {tr('只影响这一条,不改别的月份')}
        </p>
        <div className={styles.people}>
          {found.slice(0, count).map(({ boundTo, member: { deptName, jobTitle, realName, username } }) => (
            <Row
              key={username}
              leading={<Avatar name={realName || username} account={username} size={36} />}
              title={realName || username}
              note={[username, deptName, jobTitle, boundTo !== undefined && `${tr('已绑给')} ${boundTo}`]
                .filter(Boolean)
                .join(' · ')}
              leads="nowhere"
              disabled={disabled}
              onClick={() => onBind(username)}
            />
          ))}
          <div ref={end} />
        </div>
        {found.length === 0 && (
          <p className={styles.note}>
            {!detail.isReady
              ? tr('名单还没拉回来')
              : wanted
                ? `${tr('没有匹配的成员')}:${wanted}`
                : tr('名册里没有可绑的人')}
          </p>
        )}
      </div>
    </Sheet>
  )
}
