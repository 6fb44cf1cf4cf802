/*
 * Lists the installed skills as rows, or shows one message in their place when there is trouble,
 * nothing loaded yet, a host that is too old or an empty list. A tap on a row stores its key in
 * the overlay, which finds the row again and hands it to `SkillSheet`. Switching and deleting go
 * up through `onSwitch` and `onDelete`, and their effect comes back as new `rows` and `busy`
 * props.
 */
import { useTr } from '#i18n/locale.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import styles from './InstalledSkills.module.css'
import { SkillSheet } from './SkillSheet.tsx'
import page from './SkillsManager.module.css'
import { busyKeyOf } from './SkillsOfHost.ts'
import { type SkillRow, worldScopeLabel } from './skillRows.ts'

interface Props {
  trouble: string | undefined
  /**
   * Holds a value from `busyKeyOf`. Any value disables the rows, and the row whose key matches
   * shows a spinner instead of its tile.
   */
  busy: string | undefined
  hostName: string
  /**
   * When false, rows still open for reading, and just the buttons in the sheet are disabled.
   */
  canChange: boolean
  rows: readonly SkillRow[]
  isLoaded: boolean
  /** The computer knows nothing of skills. */
  isOld: boolean
  /** Tells for each skill which world it serves. */
  showsWorlds: boolean
  onRetry: () => void
  onSwitch: (row: SkillRow) => Promise<unknown>
  onDelete: (row: SkillRow) => Promise<unknown>
}

export function InstalledSkills(props: Props) {
  const { trouble, busy, hostName, canChange, rows, isLoaded, isOld, showsWorlds, onRetry } = props
  const tr = useTr()
  // Keeps the key and not the row, so an open sheet shows the fresh data after the list has been
  // read again.
  const opened = useOver<string>()
  if (trouble) return <ErrorState scene="code" message={trouble} onRetry={onRetry} />
  if (!isLoaded)
    return (
      <p className={page.waiting} role="status">
        <Spinner /> {tr('加载中…')}
      </p>
    )
  // A host that is too old has no rows either, so this test must come before the one for an empty
  // list.
  if (isOld)
    return <p className={page.empty}>{tr('电脑端版本过旧,不支持远程管理技能——请先把电脑端升级到最新版。')}</p>
  if (!rows.length) return <p className={page.empty}>{tr('这个世界还没有技能,去「商店」逛逛。')}</p>
  return (
    <>
      <Card>
        {rows.map((row) => (
          <Row
            key={row.key}
            leading={<SkillTile row={row} isBusy={busy === busyKeyOf(row)} />}
            title={row.label}
            note={<SkillFacts row={row} showsWorld={showsWorlds} />}
            disabled={busy !== undefined}
            onClick={() => opened.open(row.key)}
          />
        ))}
      </Card>
      <Opened over={opened}>
        {(openKey, close) => {
          // The row may have vanished in a reload while its sheet was open; then nothing is drawn.
          const open = rows.find(({ key }) => key === openKey)
          if (!open) return null
          // Binds a change to the row found in this render. The sheet closes first and the promise
          // is not awaited, so progress shows in the list through `busy`.
          const closeAnd = (change: Props['onSwitch']) => () => {
            close()
            void change(open)
          }
          return (
            <SkillSheet
              row={open}
              hostName={hostName}
              disabled={busy !== undefined || !canChange}
              onSwitch={closeAnd(props.onSwitch)}
              onDelete={closeAnd(props.onDelete)}
              close={close}
            />
          )
        }}
      </Opened>
    </>
  )
}

/**
 * `|| undefined` makes React leave the attribute out; a plain false would be written as
 * `data-off="false"`, which a selector on the attribute's presence would still match.
 */
const SkillTile = ({ row, isBusy }: { row: SkillRow; isBusy: boolean }) =>
  isBusy ? (
    <span className={styles.busy}>
      <Spinner size={20} />
    </span>
  ) : (
    <span className={styles.tile} data-off={row.enabled === 'none' || undefined}>
      <Avatar name={row.label} size={40} squared />
    </span>
  )

function SkillFacts({ row, showsWorld }: { row: SkillRow; showsWorld: boolean }) {
  const tr = useTr()
  const { members, enabled, scope, world } = row
  // With `showsWorld` there is one world, the row's own, so its label appears. Otherwise the scope
  // decides, and a skill that serves two worlds gets no label.
  const worlds = showsWorld ? [world] : scope
  const facts = [
    worlds.length === 1 && tr(worldScopeLabel(worlds)),
    members.length > 1 && `${members.length} ${tr('个模块')}`,
  ].filter(Boolean)
  // Fully enabled maps to an empty string and shows no status. A group of 3 that is partly on and
  // serves one world reads as the world's label, then `3 个模块`, then `部分启用`.
  const status = { all: '', some: tr('部分启用'), none: tr('已停用') }[enabled]
  return (
    <>
      {members[0].description && <span className={styles.description}>{members[0].description}</span>}
      <span className={styles.facts}>
        {facts.join(' · ')}
        {status && (
          <>
            {facts.length > 0 && ' · '}
            <b data-some={enabled === 'some' || undefined}>{status}</b>
          </>
        )}
      </span>
    </>
  )
}
