/*
 * Draws one member of the list: avatar, name, tags, note and spending, with a button that calls
 * `onMore`. It keeps no state, so all it shows follows from `member` and the helpers that judge
 * its quota. The line of tags and note is left out when there is nothing to put in it.
 */
import { useTr } from '#i18n/locale.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useWholeCredits } from '../credits/wholeCredits.ts'
import { splitSubAccountName } from './memberNames.ts'
import { type SubAccount, subAccountQuotaPercent, subAccountQuotaState } from './memberRecords.ts'
import styles from './SubAccountRow.module.css'

interface Props {
  member: SubAccount
  onMore: () => void
}

/** A member, what it is for and what it has spent. */
export function SubAccountRow({ member, onMore }: Props) {
  const tr = useTr()
  const { username, note, disabled, phoneVerified, quotaMonthly, monthUsed, todayUsed } = member
  // "main:alice" gives "main" and "alice". A name without a colon gives an empty owner, and the
  // whole of it is the name.
  const { owner, name } = splitSubAccountName(username)
  // True from equality on, and never for a quota of 0. A disabled member shows only the tag for
  // that, though its bar is still marked as over. The bar stops at 100 percent, while the figures
  // don't: 750 of 500 fills it and reads "750 / 500".
  const isOver = subAccountQuotaState(member) === 'over'
  // Compared with false on purpose: the field is missing when the relay doesn't tell it, and that
  // must not raise the warning.
  const isUnverified = phoneVerified === false
  const whole = useWholeCredits()
  return (
    <div className={styles.row} data-disabled={disabled || undefined}>
      <Avatar name={name || '?'} account={username} size={40} />
      <div className={styles.main}>
        <div className={styles.name}>
          {owner && <span className={styles.owner}>{owner}:</span>}
          {name}
        </div>
        {(disabled || isOver || isUnverified || note) && (
          <div className={styles.about}>
            {disabled ? <Tag>{tr('已停用')}</Tag> : isOver && <Tag tone="warn">{tr('已达上限')}</Tag>}
            {isUnverified && <Tag tone="warn">{tr('未验证手机号')}</Tag>}
            {note}
          </div>
        )}
        <div className={styles.use}>
          {quotaMonthly > 0 ? (
            <>
              <span className={styles.bar} data-over={isOver || undefined} aria-hidden="true">
                <i style={{ width: `${subAccountQuotaPercent(member)}%` }} />
              </span>
              <span>
                {whole(monthUsed)} / {whole(quotaMonthly)}
              </span>
            </>
          ) : (
            <span>
              {whole(monthUsed)} · {tr('不限额')}
            </span>
          )}
          <span>
            {tr('今日')} {whole(todayUsed)}
          </span>
        </div>
      </div>
      <IconButton icon="dots" tone="dim" label={tr('更多操作')} aria-description={name} onClick={onMore} />
    </div>
  )
}
