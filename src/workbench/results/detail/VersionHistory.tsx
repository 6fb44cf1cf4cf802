/*
 * Draws the sheet that lists a result's versions while the choosing layer is open. The version
 * store says what is on screen, and its paged history gives the rows. A tap on a row goes to
 * viewFromHistory, which closes the layer once the version is shown, or leaves the sheet open with
 * the problem in it.
 */
import { useEffect, useRef } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { type Close, Opened } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import type { GroupRosterEntry } from '../../people/groupRosterLoader.ts'
import { peopleOf } from '../../people/People.ts'
import type { ResultVersion, WorkbenchResult } from '../../records/result.ts'
import { useWorkbenchTr } from '../../texts/workbenchTr.ts'
import type { OpenResult } from './OpenResult.ts'
import styles from './VersionHistory.module.css'

const format = { dateStyle: 'medium', timeStyle: 'short' } as const

/** All versions of a result, as long as somebody wants to see them. */
export const VersionHistory = ({ open }: { open: OpenResult }) => (
  <Opened over={open.version.choosing}>{(_, close) => <HistorySheet open={open} close={close} />}</Opened>
)

function HistorySheet({ open: { version, workbench }, close }: { open: OpenResult; close: Close }) {
  const tr = useWorkbenchTr()
  const { newest, problem: viewProblem, viewed } = useStore(version)
  const { error, isLoading, more, rows } = useStore(version.history)
  const { loadMore, retry } = version.history
  // This is about failed pages alone. A version that couldn't be opened waits for another tap.
  useRetries(error !== '', retry)
  const shown: WorkbenchResult = viewed ?? newest
  // With V1 on screen and only V9 to V5 loaded, V1 is put in front so that its check mark can be
  // seen. Once its page has come it stands in its own place alone, which keeps the row keys
  // unique.
  const isMissing = viewed && !rows.some(({ revision }) => revision === viewed.revision)
  // The button below goes by error alone, so a version that failed to open doesn't turn it into a
  // retry.
  const problem = viewProblem || error
  const members = useStore(peopleOf(workbench), (view) => view.members)
  return (
    <Sheet title={tr('版本历史')} close={close}>
      {[...(isMissing ? [viewed] : []), ...rows].map((row) => (
        <VersionRow
          key={row.revision}
          row={row}
          maker={makerOf(row, members)}
          isShown={row.revision === shown.revision}
          onChoose={() => void version.viewFromHistory(row.revision)}
        />
      ))}
      {isLoading && <Notice>{tr('读取版本中…')}</Notice>}
      {problem && <Notice tone="danger">{problem}</Notice>}
      {(more || error) && (
        <div className={styles.more}>
          <Button size="tall" wide disabled={isLoading} onClick={() => void (error ? retry() : loadMore())}>
            {error ? tr('重试') : tr('更多版本')}
          </Button>
        </div>
      )}
    </Sheet>
  )
}

/** The relay may know people by their accounts alone. */
function makerOf(
  { createdName, editedName = createdName }: ResultVersion,
  members: readonly GroupRosterEntry[],
) {
  // Without an editor the creator counts, and a name that is no member's username is shown as it
  // is.
  return members.find(({ username }) => username === editedName)?.name ?? editedName
}

interface RowProps {
  row: ResultVersion
  maker: string
  isShown: boolean
  onChoose: () => void
}

function VersionRow({ row, maker, isShown, onChoose }: RowProps) {
  const button = useRef<HTMLButtonElement>(null)
  const { createdAt, revision, updatedAt } = row
  // An updatedAt of 0 falls back to createdAt as well, which ?? wouldn't do. If that is 0 too, no
  // time is drawn.
  const at = updatedAt || createdAt
  // Once, when the list opens.
  useEffect(() => {
    // Rows that aren't shown must leave aria-current out, hence the undefined below: a false would
    // be written as the string "false", which is truthy here, and they would scroll as well.
    if (button.current?.ariaCurrent) button.current.scrollIntoView({ block: 'nearest' })
  }, [])
  return (
    <button
      ref={button}
      type="button"
      className={styles.version}
      aria-current={isShown || undefined}
      onClick={onChoose}
    >
      <span className={styles.number}>{`V${revision}`}</span>
      <span className={styles.text}>
        <span className={styles.name}>{maker}</span>
        {at > 0 && (
          <span className={styles.time}>
            {new Date(at).toLocaleString(currentLocale() === 'en' ? 'en' : 'zh-CN', format)}
          </span>
        )}
      </span>
      {isShown && <Icon name="check" size={18} />}
    </button>
  )
}
