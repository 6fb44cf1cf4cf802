/*
 * Shows the user's AI colleagues in groups, with search, and leads from there to a conversation, a
 * colleague's menu, the editor, moving, handing over and past handovers. useDirectory supplies the
 * rows, which are filtered by the search and then sorted into sections. Menu, notes and failures
 * are tied to a colleague by id and checked against the current rows on each render, so that news
 * from the relay also settles what is on screen. The sheets that can be opened each have their own
 * layer state, and the menu just starts the others.
 */
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { knownAccount } from '#account/knownAccount.ts'
import type { CloudHosts } from '#hosts/cloud/CloudHosts.ts'
import { useTr } from '#i18n/locale.ts'
import type { AiColleague } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { matchesNameQuery } from '#shared/names/matchRank.ts'
import { useMiniAppPullDown } from '#ui/floor/useMiniAppPullDown.ts'
import { Status } from '#ui/kit/Dot.tsx'
import { EmptyState, ErrorState } from '#ui/kit/EmptyState.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { ConversationSkeleton } from '#ui/kit/Skeleton.tsx'
import { toggleCompactHeader } from '#ui/kit/toggleCompactHeader.ts'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { useScrollMemory } from '#ui/scroll/useScrollMemory.ts'
import { tellNews } from '#ui/tellNews.ts'
import { useStore } from '#ui/useStore.ts'
import { useVisiblePolling } from '#ui/useVisiblePolling.ts'
import { ColleagueEditor, type EditorTarget } from '../editor/ColleagueEditor.tsx'
import styles from './ColleagueDirectory.module.css'
import { ColleagueRow } from './ColleagueRow.tsx'
import { ColleagueSections } from './ColleagueSections.tsx'
import { ColleagueSheet } from './ColleagueSheet.tsx'
import { type DirectoryRow, directorySections } from './sections.ts'
import { useDirectory } from './useDirectory.ts'
import { useStandings } from './useStandings.ts'

/** What leads a colleague elsewhere is loaded when it is first needed. */
const ways = {
  move: onDemand(async () => (await import('../moving/MoveColleagueSheet.tsx')).MoveColleagueSheet),
  handOver: onDemand(async () => (await import('../moving/OfferColleagueSheet.tsx')).OfferColleagueSheet),
}
const HandoverHistory = onDemand(async () => (await import('../moving/HandoverHistory.tsx')).HandoverHistory)

const reloadMs = 30_000

interface Props {
  ctl: MultiNodeController
  clouds: CloudHosts
  /** The conversation that stands beside the list. */
  activeSessionId?: string
  active: boolean
  /**
   * Called only with a host that is online at that moment.
   */
  onOpen: (colleague: AiColleague, host: HostRow) => void
}

/** The user's AI colleagues, by groups. */
export function ColleagueDirectory({ ctl, clouds, activeSessionId, active, onOpen }: Props) {
  const tr = useTr()
  // Both methods are passed without their object, so they have to keep their own this.
  const { listed } = useSyncExternalStore(clouds.subscribe, clouds.snapshot)
  const { errored, groups, hosts, loading, reload, rows, signedOut } = useDirectory(ctl, listed)
  const account = useController(ctl, knownAccount)
  const standingOf = useStandings(rows, active, account)
  const name = useController(ctl, (ctl) => ctl.username || ctl.account)
  const search = useSearchBox()
  // Holds just the id; the row is looked up on each render, so the open sheet follows changes in
  // the roster.
  const menu = useOver<string>()
  // The id of the colleague whose computer was found to be off when their row was tapped.
  const [noted, setNoted] = useState<string>()
  const editing = useOver<EditorTarget>()
  // Keeps the colleague itself, unlike the menu, so moving or handing over goes on with the
  // colleague as they were when it was chosen.
  const leaving = useOver<{ way: keyof typeof ways; colleague: AiColleague }>()
  const history = useOver()
  // Next to the message stands the colleague as they were before the change, for comparison with
  // later rosters.
  const [failure, setFailure] = useState<{ text: string; before: AiColleague }>()
  const scroller = useRef<HTMLDivElement>(null)
  // Each account and each applied search remembers its own scroll position. JSON keeps the parts
  // apart whatever characters the search contains.
  const place = JSON.stringify(['tovra.mobile.scroll', account, 'colleagues', search.applied])
  const { onScroll } = useScrollMemory(scroller, active, place)
  useMiniAppPullDown(scroller)
  useVisiblePolling(() => void reload(), reloadMs)
  // While a search is on, going back ends the search first.
  useBackHandlerWhen(search.searching, () => {
    search.clear()
    return true
  })

  // Gives the host itself rather than true, and undefined both for a host that is off and for one
  // that isn't listed. open passes the result on.
  const isHostOnline = (hostId: string) => hosts.find((host) => host.device === hostId && host.online)
  const open = (row: DirectoryRow) => {
    const host = isHostOnline(row.colleague.hostId)
    // A tap on a colleague within reach also removes a note that an earlier tap left on another
    // row.
    setNoted(host ? undefined : row.colleague.id)
    if (host) onOpen(row.colleague, host)
  }
  // Undefined as well when the noted colleague has left the roster; no row shows the note then.
  const notedHost = rows.find(({ colleague }) => colleague.id === noted)?.colleague.hostId
  const isNoteOver = notedHost !== undefined && isHostOnline(notedHost) !== undefined
  // Drops the note once the computer is back. If it were merely hidden, it would reappear without
  // a tap the next time the computer goes off.
  useEffect(() => {
    if (isNoteOver) setNoted(undefined)
  }, [isNoteOver])

  const managed = useStore(menu, ({ now }) => now?.what)
  // Compared with all rows, not with those found, so a search can't close the menu.
  const isGone = managed !== undefined && !rows.some(({ colleague }) => colleague.id === managed)
  // Closes the menu for good when its colleague is gone. Drawing nothing wouldn't be enough: the
  // sheet would open again by itself if the colleague came back.
  useEffect(() => {
    if (isGone) menu.clear()
  }, [isGone, menu])

  // place is the row's label for the computer, so a search for a computer finds the colleagues on
  // it. Without a search all rows pass.
  const found = rows.filter(
    ({ colleague, place }) =>
      !search.searching ||
      matchesNameQuery({ name: colleague.name, title: colleague.title, hostLabel: place }, search.applied),
  )
  // Tells an empty roster from a search without hits, which gets its own words below.
  const isEmpty = rows.length === 0
  // Looks the colleague up in the current roster. If they are gone, or if pinnedAt has turned from
  // unset to set or the reverse since the failure, the notice disappears. Just whether it is set
  // counts, not the time in it.
  const failed = rows.find(({ colleague }) => colleague.id === failure?.before.id)?.colleague
  // A change whose answer got lost may have been made all the same.
  const isUnchanged = failed && Boolean(failed.pinnedAt) === Boolean(failure?.before.pinnedAt)
  // With rows at hand, a failed reading adds a notice above the old list instead of replacing it.
  // Without rows, the skeleton shows while loading, and Nobody explains the emptiness after that.
  return (
    <div
      ref={scroller}
      className={styles.page}
      onScroll={(event) => {
        // Two things hang on the one scroll event: the compact header and the remembered position.
        toggleCompactHeader(event.currentTarget)
        onScroll()
      }}
    >
      <PageHeader
        large
        title={tr('AI同事')}
        note={<Status on={hosts.some(({ online }) => online)}>{name}</Status>}
        actions={
          <>
            <IconButton
              icon="clock"
              label={tr('交接记录')}
              disabled={signedOut}
              onClick={() => history.open(true)}
            />
            <IconButton
              icon="plus"
              label={tr('新建 AI 同事')}
              onClick={() => editing.open({ kind: 'create' })}
            />
          </>
        }
      />
      {(loading || !isEmpty) && <SearchField {...search.inputProps} placeholder={tr('搜同事')} />}
      {failure?.text && isUnchanged && (
        <div className={styles.notice}>
          <Notice tone="danger">{failure.text}</Notice>
        </div>
      )}
      {isEmpty && loading && <ConversationSkeleton />}
      {isEmpty && !loading && (
        <Nobody signedOut={signedOut} errored={errored} onRetry={() => void reload()} />
      )}
      {errored && !isEmpty && (
        <div className={styles.notice}>
          <Notice>{tr('暂时读不到最新状态，下面是上一次拉到的')}</Notice>
        </div>
      )}
      {search.searching && !isEmpty && found.length === 0 && (
        <div ref={tellNews} className={styles.none}>
          <b>{tr('没有匹配的同事')}</b>
          <p>{tr('这里搜的是同事：名字、岗位、在哪台电脑上。换个词试试。')}</p>
        </div>
      )}
      <ColleagueSections sections={directorySections(found, groups, standingOf, tr)} scroller={scroller}>
        {(row) => (
          <ColleagueRow
            key={row.colleague.id}
            row={row}
            isCurrent={row.colleague.sessionId === activeSessionId}
            isNoted={row.colleague.id === noted}
            onOpen={() => open(row)}
            onMenu={() => {
              // A failure from an earlier change is dismissed before a new one can be started.
              setFailure(undefined)
              menu.open(row.colleague.id)
            }}
          />
        )}
      </ColleagueSections>
      <Opened over={menu}>
        {(id, close) => {
          const row = rows.find(({ colleague }) => colleague.id === id)
          // Covers the render in which the colleague is already gone but the effect that closes
          // the menu hasn't run yet.
          if (!row) return null
          const { colleague } = row
          return (
            <ColleagueSheet
              ctl={ctl}
              row={row}
              groups={groups}
              hosts={hosts}
              onEdit={() => editing.open({ kind: 'edit', colleague })}
              onMove={() => leaving.open({ way: 'move', colleague })}
              onHandOver={() => leaving.open({ way: 'handOver', colleague })}
              onError={(text) => setFailure({ text, before: colleague })}
              onClose={close}
            />
          )
        }}
      </Opened>
      <Opened over={leaving}>
        {({ way, colleague }, close) => {
          // Both sheets take the same props, so the way alone picks the component. Its code is
          // fetched on first use.
          const Leaving = ways[way]
          return <Leaving ctl={ctl} colleague={colleague} hosts={hosts} onClose={close} />
        }}
      </Opened>
      <Opened over={history}>{(_, close) => <HandoverHistory ctl={ctl} onClose={close} />}</Opened>
      <Opened over={editing}>
        {(target, close) => (
          <ColleagueEditor
            ctl={ctl}
            target={target}
            hosts={hosts}
            onSaved={() => void reload()}
            onClose={close}
          />
        )}
      </Opened>
    </div>
  )
}

interface NobodyProps {
  signedOut: boolean
  errored: boolean
  onRetry: () => void
}

/**
 * Gives the reason for an empty list, in a fixed order. A missing sign-in comes first, since
 * trying again wouldn't help there; then a failed reading, with a retry; only what is left means
 * that there really are no colleagues.
 */
function Nobody({ signedOut, errored, onRetry }: NobodyProps) {
  const tr = useTr()
  if (signedOut) return <EmptyState scene="colleague" text={tr('登录后才能看到你的 AI 同事')} />
  if (errored) {
    const text = `${tr('暂时读不到名册')}\n${tr('网络或中继这一刻没回话，这不是「你没有同事」。')}`
    return <ErrorState scene="colleague" message={text} onRetry={onRetry} />
  }
  return (
    <EmptyState
      scene="colleague"
      text={`${tr('还没有 AI 同事')}\n${tr('在对话列表里长按一条对话，选「添加为 AI 同事」。')}`}
    />
  )
}
