/*
 * Decides what a page of the office shows. Own tools come first and need no organisation; then
 * comes the view of an organisation the user is in; what is left is either a refusal for a foreign
 * target or the ways into an organisation. Shown puts the header and the trail around a view,
 * unless the view is whole and brings its own frame.
 */
import { useContext, useEffect, useEffectEvent } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { isOaAdmin } from '#shared/office/members.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { EmptyState } from '#ui/kit/EmptyState.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { PageTitleContext } from '#ui/panes/PageTitleContext.ts'
import { useStore } from '#ui/useStore.ts'
import type { OfficePageName, OfficeViewProps, OwnToolName } from '../OfficeView.ts'
import { type Organisation, organisationFor } from '../Organisation.ts'
import { Invitations } from './Invitations.tsx'
import { NoOrganisation } from './NoOrganisation.tsx'
import styles from './OfficePage.module.css'
import { OrgName } from './OrgName.tsx'
import { officeViews } from './officeViews.ts'
import { isOwnTool, ownTools } from './ownTools.ts'

/**
 * The organisation is left out because the page looks it up by org; the views below get the object
 * itself.
 */
interface Props extends Omit<OfficeViewProps, 'organisation'> {
  ctl: MultiNodeController
  view: OfficePageName | OwnToolName
  /** Nothing while the user has none. */
  org?: string | undefined
  /** What is wanted belongs to an organisation that the user isn't in. */
  isForeign: boolean
  onCreate: () => void
}

/** One page of an organisation. */
export function OfficePage({ ctl, view, org, isForeign, onCreate, ...props }: Props) {
  const tr = useTr()
  // Hooks have to run in the same order on each render, so this comes before the early return for
  // own tools, which make no use of it.
  const organisation = useController(ctl, (ctl) =>
    org === undefined ? undefined : organisationFor(ctl, org),
  )
  if (isOwnTool(view)) {
    const { View } = ownTools[view]
    return <View ctl={ctl} onBack={props.onBack} />
  }
  // A foreign target is refused even though another organisation is at hand; its view would
  // otherwise open in the wrong one.
  if (organisation && !isForeign) return <Shown {...props} view={view} organisation={organisation} />
  const { title } = officeViews[view]
  return (
    <div className={styles.page}>
      <PageHeader title={tr(title)} onBack={props.onBack} />
      {isForeign ? (
        <EmptyState
          scene="message"
          text={tr('审批不存在或无权查看')}
          action={{ label: tr('工作台'), onClick: () => props.onView('home') }}
        />
      ) : (
        <>
          <Trail title={title} onHome={() => props.onView('home')} />
          <div className={styles.ways}>
            <Invitations ctl={ctl} say={props.say} />
            <NoOrganisation ctl={ctl} onCreate={onCreate} />
          </div>
        </>
      )}
    </div>
  )
}

function Shown({ view, ...props }: OfficeViewProps & { view: OfficePageName }) {
  // Stands before the early return for whole views, as a hook must. For views other than the types
  // it does nothing.
  useAdminsOnly(view === 'types', props.organisation, () => props.onView('inbox'))
  const { title, isWhole, View } = officeViews[view]
  // Read here because the header below gets an empty context. The id goes to the title in the
  // trail instead, so that the page is named after its view, such as 公告, and not after the
  // organisation.
  const titleId = useContext(PageTitleContext)
  if (isWhole) return <View {...props} />
  return (
    <div className={styles.framed}>
      {/* The organisation's name would be read out for each of its pages. */}
      <PageTitleContext value={undefined}>
        <PageHeader
          title={<OrgName organisation={props.organisation} onSwitch={props.onSwitchOrg} />}
          onBack={props.onBack}
        />
      </PageTitleContext>
      <Trail title={title} titleId={titleId} onHome={() => props.onView('home')} />
      <div className={styles.view}>
        <View {...props} />
      </div>
    </div>
  )
}

interface TrailProps {
  title: string
  titleId?: string | undefined
  onHome: () => void
}

function Trail({ title, titleId, onHome }: TrailProps) {
  const tr = useTr()
  return (
    <nav className={styles.trail}>
      <button type="button" onClick={onHome}>
        {tr('工作台')}
      </button>
      <Icon name="chevronRight" size={14} />
      <strong id={titleId}>{tr(title)}</strong>
    </nav>
  )
}

/** Leads away whoever turns out not to be an admin. */
function useAdminsOnly(enabled: boolean, organisation: Organisation, leave: () => void) {
  // Nobody counts as a stranger until the detail has been read without an error; an admin would
  // otherwise be led away while the role is still loading.
  const isStranger = useStore(
    organisation,
    ({ detail, myRole }) => detail.isReady && !detail.error && !isOaAdmin(myRole),
  )
  // The caller passes a new function on each render. As an effect event it is called in its latest
  // form without making the effect run again.
  const lead = useEffectEvent(leave)
  useEffect(() => {
    if (enabled && isStranger) lead()
  }, [enabled, isStranger])
}
