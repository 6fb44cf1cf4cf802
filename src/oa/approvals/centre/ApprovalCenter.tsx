/*
 * Puts the approval centre together: boxes, filters, the list by days, the unfolded card and the
 * menu. An `ApprovalInbox` holds the filter, the list and the opened approval; the page subscribes
 * to it and sends changes back. What the user does to leave an opened approval goes through
 * `guard` first, because a draft may be lost with it. Approvals known only by their id, from
 * `target` or a link in the details, are looked up with `inbox.find` before they are opened.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { Button } from '#ui/kit/Button.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Listed } from '#ui/kit/Listed.tsx'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { useToday } from '#ui/useToday.ts'
import { OaErrorRetry } from '../../kit/OaErrorRetry.tsx'
import { OaPageHeader } from '../../kit/OaPageHeader.tsx'
import { useDiscardGuard } from '../../kit/useDiscardGuard.ts'
import type { OfficeViewProps } from '../../OfficeView.ts'
import type { OaApproval } from '../approval.ts'
import { isKnownAdmin } from '../approvalActions.ts'
import { hasDraft } from '../detail/OpenApproval.ts'
import { useWhileShown } from '../useWhileShown.ts'
import { ApprovalBoxes } from './ApprovalBoxes.tsx'
import { ApprovalCard } from './ApprovalCard.tsx'
import styles from './ApprovalCenter.module.css'
import { ApprovalFilters } from './ApprovalFilters.tsx'
import {
  ApprovalInbox,
  type ApprovalListFilter,
  approvalDays,
  hasJustFiled,
  isNarrowed,
  noChoice,
} from './ApprovalInbox.ts'
import { ApprovalMenu } from './ApprovalMenu.tsx'
import { dayHeading } from './dayHeading.ts'
import { exportApprovalsCsv } from './exportApprovalsCsv.ts'
import { useProgressSeen } from './useProgressSeen.ts'

interface Props extends OfficeViewProps {
  /** Files a finished approval once more. */
  refile: (approval: OaApproval) => void
}

/** Whoever asked for it may be far down the list. */
const bringIntoView = (notice: HTMLElement | null) => notice?.scrollIntoView({ block: 'center' })

/**
 * Hooks can't be skipped when nothing is open, so `useStore` gets this empty store instead. It
 * lives outside the component to stay the same object from render to render.
 */
const nothingOpen = { subscribe: () => () => {}, snapshot: () => undefined }

/** All approvals that concern the user, and the decisions about them. */
export function ApprovalCenter({ organisation, target, say, onBack, onSwitchOrg, onView, refile }: Props) {
  const tr = useTr()
  const office = useStore(organisation)
  // The initialiser runs for the first render only, so the inbox and its filter survive later
  // ones. After something was just filed it starts with the user's own approvals.
  const [inbox] = useState(
    () => new ApprovalInbox(organisation, hasJustFiled.has(organisation) ? 'mine' : 'todo'),
  )
  const { filter, missing, opened } = useStore(inbox)
  const list = useStore(inbox.list)
  const openedRecord = useStore(opened ?? nothingOpen, (view) => view?.approval)
  const isDirty = useStore(opened ?? nothingOpen, (view) => view !== undefined && hasDraft(view))
  // Undefined as long as the organisation isn't among the loaded ones; the boxes then show no
  // counts.
  const summary = useOaOrgs(organisation.ctl).orgs.find(({ id }) => id === organisation.id)
  const whileShown = useWhileShown()
  const choosing = useOver()
  const [isExporting, setIsExporting] = useState(false)
  const isAdmin = isKnownAdmin(office)
  const isActing = useStore(opened ?? nothingOpen, (view) => view?.isActing === true)
  // An export and a decision under way hold each other off: either one makes the page busy.
  const isBusy = isExporting || isActing
  const hasFailed = useStore(opened ?? nothingOpen, (view) => view?.failed !== undefined)
  const guard = useDiscardGuard(isDirty, isBusy, () => hasFailed, opened?.discard)

  // Deleted in an effect and not in the initialiser above, which React may call twice in
  // development: the second call would no longer find the mark.
  useEffect(() => void hasJustFiled.delete(organisation), [organisation])
  useProgressSeen(organisation, filter.box, summary)
  // A role that hasn't loaded yet proves nothing. Without `isReady` an admin would be sent from
  // all approvals back to their own while the page is still loading.
  const isStranger = office.detail.isReady && !isOaAdmin(office.myRole)
  useEffect(() => {
    if (isStranger && filter.box === 'all') inbox.show({ box: 'todo' })
  }, [inbox, isStranger, filter.box])

  // Looks the approval up before asking the guard, so nobody is asked to give up a draft for one
  // that can't be had.
  const openById = async (id: string) => {
    const approval = await inbox.find(id)
    if (approval) guard(() => inbox.open(approval))
  }
  const openTarget = useEffectEvent(() => {
    // A target that names no organisation is taken as meant for this one; one for another
    // organisation is ignored.
    const isHere = target?.org === undefined || target.org === organisation.id
    if (target?.approval && isHere) void openById(target.approval)
  })
  // Runs when a new target arrives, not whenever `guard` or the inbox changes. The effect event
  // reads the latest of those without making them dependencies, which would open the same target
  // again and again.
  useEffect(() => openTarget(), [target])
  // Whoever came for an approval during an outage gets it as soon as that is over, unless another one is open.
  const openMissing = useEffectEvent(() => missing && !opened && void openById(missing.id))
  // The arrow returns what `onLinkRestored` gives back, so React uses it as the cleanup of this
  // effect.
  useEffect(() => organisation.ctl.onLinkRestored(() => void openMissing()), [organisation])

  const fold = () => guard(inbox.fold)
  // While a card is unfolded, back folds it instead of leaving the page. The answer is `true` even
  // if the guard keeps the card open, since the step has been dealt with.
  useBackHandlerWhen(opened !== undefined, () => {
    fold()
    return true
  })
  // Takes only the fields that change: the boxes, the filters and the menu all come through here,
  // and so past the guard.
  const show = (changes: Partial<ApprovalListFilter>) => guard(() => inbox.show(changes))
  const exportAll = async () => {
    // Checked here as well as on the button, which is disabled for those who aren't admins but not
    // while a decision is being sent.
    if (isBusy || !isAdmin) return
    setIsExporting(true)
    // Gives the sentence to show, such as '已导出 12 单' after 12 approvals, or nothing if the signal
    // aborted, and then nothing is said.
    const outcome = await exportApprovalsCsv(organisation, filter, whileShown())
    setIsExporting(false)
    if (outcome) say(outcome)
  }

  const { detail, typeList, types } = office
  // An outage that has hit everything is told once, by the list.
  const reloadOffice = () => {
    // Reloads just what has failed: if only the types are missing, the role is left alone.
    if (detail.error) void organisation.reloadRole()
    if (typeList.error) void organisation.reloadTypes()
  }
  // The opened record goes in next to the rows, so the grouping can take account of both.
  const days = approvalDays(list.rows, openedRecord)
  return (
    <div className={styles.page}>
      <OaPageHeader
        title={tr('审批中心')}
        organisation={organisation}
        back={opened ? fold : onBack}
        switchOrg={onSwitchOrg && (() => guard(onSwitchOrg))}
      >
        <IconButton icon="more" label={tr('审批中心菜单')} onClick={() => choosing.open(true)} />
      </OaPageHeader>
      <div className={styles.head}>
        <ApprovalBoxes box={filter.box} counts={summary} onChange={(box) => show({ box })} />
        {filter.box === 'all' && (
          <p className={styles.scope}>
            <strong>{tr('全部单据')}</strong>
            <Button
              kind="text"
              size="small"
              busy={isExporting}
              disabled={!isAdmin}
              onClick={() => void exportAll()}
            >
              {tr(isExporting ? '导出中…' : '导出 CSV')}
            </Button>
          </p>
        )}
        {filter.archived && (
          <p className={styles.scope}>
            <strong>{tr('仅看已归档')}</strong>
            <Button kind="text" size="small" onClick={() => show({ archived: false })}>
              {tr('查看未归档')}
            </Button>
          </p>
        )}
        <ApprovalFilters filter={filter} types={types} onChange={show} />
      </div>
      <div className={styles.troubles}>
        {missing && (
          <div ref={bringIntoView}>
            <OaErrorRetry
              byHand
              error={missing.error}
              loading={false}
              retry={() => void openById(missing.id)}
            />
          </div>
        )}
        {!list.error && (
          <OaErrorRetry
            error={detail.error || typeList.error}
            loading={detail.isLoading || typeList.isLoading}
            retry={reloadOffice}
          />
        )}
      </div>
      <Listed
        list={{ ...list, rows: days }}
        onRetry={() => {
          // While the list has an error, the notice for the role and the types is hidden, so this
          // one retry has to cover them too.
          reloadOffice()
          void inbox.list.retry()
        }}
        scene="profile"
        saysOld
        empty={tr(filter.box === 'todo' && !isNarrowed(filter) ? '暂时没有要你审批的单子' : '暂无记录')}
      >
        {days.map(({ approvals, key }) => (
          <section key={key} className={styles.day}>
            <DayHeading time={approvals[0]!.createdAt} />
            {approvals.map((approval) => (
              <ApprovalCard
                key={approval.id}
                organisation={organisation}
                say={say}
                approval={approval}
                opened={opened?.id === approval.id ? opened : undefined}
                canApprove={filter.box === 'todo'}
                whileShown={whileShown}
                onToggle={() =>
                  guard(() => (opened?.id === approval.id ? inbox.fold() : inbox.open(approval)))
                }
                onFold={inbox.fold}
                openApproval={(id) => void openById(id)}
                refile={(record) => guard(() => refile(record))}
              />
            ))}
          </section>
        ))}
      </Listed>
      {list.more && (
        <div className={styles.more}>
          <Button busy={list.isLoading} onClick={() => void inbox.list.loadMore()}>
            {tr('加载更多')}
          </Button>
        </div>
      )}
      <Opened over={choosing}>
        {(_, close) => (
          <ApprovalMenu
            isAdmin={isAdmin}
            archived={filter.archived}
            close={close}
            onAll={() => show({ ...noChoice, box: 'all' })}
            onArchived={() => show({ archived: !filter.archived })}
            onView={(view) => guard(() => onView(view))}
            onRefresh={() => {
              // The list and the unfolded approval are separate stores, so each is fetched anew;
              // with nothing open the second call is skipped.
              void inbox.reload()
              void opened?.refresh()
            }}
          />
        )}
      </Opened>
    </div>
  )
}

/**
 * A component of its own because hooks can't be called inside the loop over the days. It is given
 * the time of the day's first approval, so a group must never be empty.
 */
function DayHeading({ time }: { time: number }) {
  const { date, rest } = dayHeading(time, useLocale(), useToday())
  return (
    <h2 className={styles.date}>
      <strong>{date}</strong>
      <small>{rest}</small>
    </h2>
  )
}
