/*
 * Lists the computers that can be updated from here and orders an update for all that aren't known
 * to be up to date. The versions are fetched once after mounting, and the rows are worked out from
 * them on each render until the orders go out; from then on the rows kept in the sent state are
 * shown. Each answer goes into that state as it arrives and moves the progress count, the button
 * labels and the row texts. Refusals are also gathered and told in one message after the last
 * answer.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { AppVersions } from '#relay/http/RelayReads.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { isVersionNewer } from '#shared/hosts/versions.ts'
import { counted } from '#shared/text/translate.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { type DesktopUpdateRow, desktopUpdateRows } from './desktopUpdates.ts'
import { type MaintenanceResult, maintenanceFailure, type Outcome, updateOutcome } from './maintenance.ts'
import styles from './UpdateAllSheet.module.css'

const systems = { mac: 'macOS', windows: 'Windows', cli: 'CLI' } as const
const states = { latest: '已是最新', unknown: '版本未知', pending: '待更新' } as const

/**
 * Exists from the moment the orders go out, before the first answer; its mere presence keeps the
 * button disabled, so a sheet sends one round.
 */
interface Sent {
  /** What was listed then: a computer that restarts leaves the list for a while. */
  rows: readonly DesktopUpdateRow[]
  /** Those that have come in. */
  answers: ReadonlyMap<string, Outcome>
}

interface Props {
  hosts: readonly HostRow[]
  fetchVersions: () => Promise<AppVersions | null>
  run: (device: string) => Promise<MaintenanceResult>
  onClose: Close
}

/** Updates every computer that isn't known to run the newest version. */
export function UpdateAllSheet({ hosts, fetchVersions, run, onClose }: Props) {
  const tr = useTr()
  // Undefined while the fetch runs, null when it failed or brought nothing. Null still gives a
  // list, with each state unknown.
  const [versions, setVersions] = useState<AppVersions | null>()
  const [sent, setSent] = useState<Sent>()
  const order = useLateWord()
  useEffect(() => {
    // Cleared on unmounting, so that versions arriving late set no state.
    let wanted = true
    void fetchVersions()
      .catch(() => null)
      .then((fetched) => wanted && setVersions(fetched))
    return () => {
      wanted = false
    }
  }, [])

  const loading = versions === undefined
  // Before sending, the list follows the hosts. Afterwards the total is counted on the kept rows,
  // so 1/3 can't turn into 1/2 when a computer drops out.
  const rows = sent?.rows ?? desktopUpdateRows(hosts, versions ?? null, isVersionNewer)
  // Unknown counts as due: of three rows that are latest, unknown and pending, two get an order.
  const due = rows.filter(({ state }) => state !== 'latest')
  const total = due.length
  const answered = sent?.answers.size ?? 0
  const inFlight = sent !== undefined && answered < total
  // One number stands for all channels: the first that is known, with an empty one passed over.
  const newest = versions?.mac?.version || versions?.windows?.version || versions?.cli?.version

  const update = async ({ device, name }: DesktopUpdateRow) => {
    // A rejected run becomes an outcome too, so Promise.all below waits for the other computers
    // instead of ending at the first failure.
    const outcome = await run(device).then(
      (result) => updateOutcome(result, tr),
      (error: unknown) => maintenanceFailure(error, tr),
    )
    // Built on the state before it, as several answers may come in between two renders and must
    // not overwrite each other. The map is copied, never changed in place.
    setSent((before) => ({ rows, answers: new Map(before?.answers).set(device, outcome) }))
    // An empty array vanishes in the flat() below, which leaves just the lines of those that
    // refused.
    return outcome.ok || outcome.isLost ? [] : `${name}: ${outcome.text}`
  }
  const go = async () => {
    setSent({ rows, answers: new Map() })
    // Taken before the waiting starts, so that refusals can still be told once the sheet is
    // closed.
    const tell = order('')
    const refusals = (await Promise.all(due.map(update))).flat()
    if (refusals.length > 0) tell(refusals.join('；'))
  }

  // Counts the due ones: with three rows, one of them latest, it goes from 2 to 0/2 and up to 2/2.
  const progress = sent ? `${tr('已发出')} ${answered}/${total}` : `${total} ${tr('台待更新')}`
  const summary = newest ? `${progress} · ${tr('最新')} v${newest}` : progress
  const goLabel = inFlight
    ? `${tr('更新中…')} ${answered}/${total}`
    : sent
      ? tr('已全部发出')
      : `${tr('更新并重启')} ${counted(total, tr('台'))}`

  return (
    <Sheet
      title={tr('更新所有电脑')}
      close={onClose}
      actions={
        <div className={styles.actions}>
          <Button size="tall" onClick={onClose}>
            {tr(inFlight ? '后台继续,关闭' : sent ? '关闭' : '取消')}
          </Button>
          <Button
            size="tall"
            kind="primary"
            disabled={loading || !due.length || sent !== undefined}
            onClick={() => void go()}
          >
            {goLabel}
          </Button>
        </div>
      }
    >
      <p className={styles.summary} role="status">
        {loading ? tr('正在查最新版本…') : summary}
      </p>
      {loading ? (
        <ConversationSkeleton />
      ) : (
        <div className={styles.rows}>
          {!rows.length && <p className={styles.none}>{tr('没有在线且可远程维护的电脑')}</p>}
          {rows.map((row) => (
            <UpdateRow key={row.device} row={row} sent={sent} />
          ))}
        </div>
      )}
      {due.length > 0 && !loading && (
        <Notice tone="warning">
          <div>
            {due.some(({ platformKey }) => platformKey === 'windows') && (
              <p>
                {tr(
                  'Windows 电脑装更新约 1 分钟:先退出、后台静默安装、装完自动重开,期间别在电脑上手动打开它。',
                )}
              </p>
            )}
            <p>{tr('有任务在跑的电脑会自己拒掉,稍后单独再点。')}</p>
          </div>
        </Notice>
      )}
    </Sheet>
  )
}

/**
 * A row that was up to date keeps that label after sending, since no order went to it. A failure
 * is told in the note and leaves the value empty.
 */
function UpdateRow({ row, sent }: { row: DesktopUpdateRow; sent?: Sent }) {
  const tr = useTr()
  const { device, name, platformKey, from, to, state } = row
  const answer = sent?.answers.get(device)
  // For example "v3.8 → v4.0" when pending, "v3.8" when up to date, and "?" when the running
  // version isn't known.
  const versions = `${from ? `v${from}` : '?'}${state === 'pending' ? ` → v${to}` : ''}`
  return (
    <Row
      leading={<Avatar name={name} account={device} size={40} squared />}
      title={name}
      note={
        <>
          {systems[platformKey]} · {versions}
          {answer && !answer.ok && <span className={styles.failure}>{answer.text}</span>}
        </>
      }
      value={
        answer
          ? answer.ok && <span className={styles.done}>{answer.text}</span>
          : tr(sent && state !== 'latest' ? '更新中…' : states[state])
      }
    />
  )
}
