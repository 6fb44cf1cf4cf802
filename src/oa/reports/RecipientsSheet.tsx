/*
 * Shows the sheet in which recipients are searched and switched on or off, and the error rows it
 * shares with the report editor. Each tap goes straight to the recipients store, which saves it,
 * so closing the sheet confirms nothing and hands nothing back. The status line follows that
 * saving.
 */
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useGrowingCount } from '#ui/useGrowingCount.ts'
import { OaErrorRetry } from '../kit/OaErrorRetry.tsx'
import { PersonFace } from './PersonFace.tsx'
import { recipientLimit } from './Recipients.ts'
import styles from './ReportEditor.module.css'
import type { ChosenRecipients } from './useRecipients.ts'

/** Why nobody can be chosen, or why a choice isn't kept. */
export const RecipientTroubles = ({ recipients }: { recipients: ChosenRecipients }) => (
  <>
    <OaErrorRetry error={recipients.error} loading={recipients.isLoading} retry={recipients.reload} />
    <OaErrorRetry byHand error={recipients.saveError} loading={recipients.isSaving} retry={recipients.save} />
  </>
)

interface Props {
  /**
   * The same object that the editor uses, so a tap here also changes the names shown there.
   */
  recipients: ChosenRecipients
  close: Close
}

export function RecipientsSheet({ recipients, close }: Props) {
  const tr = useTr()
  const search = useSearchBox()
  const { candidates, choose, chosen, isLoading, isReady, isSaving, saveError } = recipients
  // An empty search finds everybody, since every text includes ''.
  const wanted = search.applied.toLowerCase()
  // One matching field is enough: searching "ann" finds a user named "joanna" whatever the
  // department is.
  const found = candidates.filter(({ deptName, jobTitle, realName, username }) =>
    [realName, username, deptName, jobTitle].some((text) => text.toLowerCase().includes(wanted)),
  )
  // Only the first count rows are drawn; the element that gets end stands right after them, inside
  // the scrolled list.
  const { count, end } = useGrowingCount(wanted)
  // Builds a new array instead of changing the old one, as the store tells choices apart by
  // identity. From ['a', 'b'], tapping a gives ['b'] and tapping c gives ['a', 'b', 'c']. At the
  // limit only rows already chosen stay enabled, so the user can still remove one to make room.
  const toggle = (username: string) =>
    choose(chosen.includes(username) ? chosen.filter((name) => name !== username) : [...chosen, username])
  // A running save hides the error of the one before it. The texts are keys, translated where the
  // line is drawn.
  const status = isSaving ? '正在保存默认接收人…' : saveError ? '默认接收人未保存' : '选择后自动保存为默认'
  return (
    <Sheet
      title={tr('选择接收人')}
      tall
      close={close}
      actions={
        <Button kind="primary" size="tall" onClick={close}>
          {tr('完成')}
        </Button>
      }
    >
      <div className={styles.form}>
        <SearchField
          {...search.inputProps}
          label={tr('搜索接收人')}
          placeholder={tr('搜索:姓名 / 部门 / 职位')}
          keepsFocus
        />
        <p className={styles.note}>{tr('最多选择 20 位企业成员；选择后自动保存为默认。')}</p>
        <p className={styles.note} role="status">
          {chosen.length}/{recipientLimit} · {tr(status)}
        </p>
        <RecipientTroubles recipients={recipients} />
        <div className={styles.people}>
          {found.slice(0, count).map(({ deptName, jobTitle, realName, username }) => (
            <Row
              key={username}
              leading={<PersonFace person={{ username, realName }} size={36} />}
              title={realName || username}
              note={[username, deptName, jobTitle].filter(Boolean).join(' · ')}
              selected={chosen.includes(username)}
              disabled={!isReady || (chosen.length >= recipientLimit && !chosen.includes(username))}
              onClick={() => toggle(username)}
            />
          ))}
          <div ref={end} />
        </div>
        {found.length === 0 && (
          <p className={styles.note}>
            {tr(candidates.length > 0 ? '没有匹配项' : isLoading ? '加载中…' : '没有可选接收人')}
          </p>
        )}
      </div>
    </Sheet>
  )
}
