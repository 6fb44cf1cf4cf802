/*
 * Renders the home page of the office: invitations, the user's role, tiles for the own tools and,
 * given an organisation, tiles for its pages. A click on a tile only reports the view through
 * onView; the owner of the page decides what opens. The parts read the list of organisations
 * themselves through useOaOrgs, so that counts and badges follow it without being passed down.
 * Without an organisation the own tools remain, and NoOrganisation comes below them.
 */
import { type ReactNode, useId } from 'react'
import { useTr } from '#i18n/locale.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { oaTodoBadge } from '#shared/office/todoBadge.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Badge, BadgeDot } from '#ui/kit/Badge.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import type { OfficePageName, OfficeViewName, OwnToolName } from '../OfficeView.ts'
import { organisationFor } from '../Organisation.ts'
import { roleNames } from '../people/MemberList.tsx'
import { Invitations } from './Invitations.tsx'
import { NoOrganisation } from './NoOrganisation.tsx'
import styles from './OfficeHome.module.css'
import { OrgName } from './OrgName.tsx'
import { officeViews, tileGroups } from './officeViews.ts'
import { isOwnTool, ownToolNames, ownTools } from './ownTools.ts'

interface Props {
  ctl: MultiNodeController
  /**
   * Undefined while no organisation is listed; the header then reads 工作台 and the organisation's
   * tiles are left out.
   */
  org: string | undefined
  say: (text: string) => void
  onBack: () => void
  onCreate: () => void
  /** There are others to choose from. */
  onSwitchOrg?: () => void
  onView: (view: OfficeViewName) => void
}

/** What can be done in an organisation, and the ways into one. */
export function OfficeHome({ ctl, org, say, onBack, onCreate, onSwitchOrg, onView }: Props) {
  const tr = useTr()
  // An error doesn't take the tiles away: with an organisation at hand, the trouble is shown
  // beneath them.
  const { error } = useOaOrgs(ctl)
  return (
    <div className={styles.page}>
      <PageHeader
        title={org ? <OrgName organisation={{ ctl, id: org }} onSwitch={onSwitchOrg} /> : tr('工作台')}
        onBack={onBack}
        actions={<IconButton icon="plus" label={tr('创建企业')} onClick={onCreate} />}
      />
      <div className={styles.content}>
        <Invitations ctl={ctl} say={say} />
        {org && <MyPart ctl={ctl} org={org} />}
        <Section title={tr('个人工具')}>
          <Tiles views={ownToolNames} onView={onView} />
          <p className={styles.hint}>{tr('云盘、文档和表格属于你的账号，无需创建企业。')}</p>
        </Section>
        {org &&
          tileGroups.map(({ title, views }) => (
            <Section key={title} title={tr(title)}>
              <Tiles views={views} onView={onView} waiting={<Waiting ctl={ctl} org={org} />} />
            </Section>
          ))}
        {(!org || error) && <NoOrganisation ctl={ctl} onCreate={onCreate} />}
      </div>
    </div>
  )
}

/** The user's role, as soon as it is known, and how many there are. */
function MyPart({ ctl, org }: { ctl: MultiNodeController; org: string }) {
  const tr = useTr()
  const organisation = useController(ctl, (ctl) => organisationFor(ctl, org))
  const { detail, myRole } = useStore(organisation)
  // Taken from the list and not from the detail, so that the number can be shown before the detail
  // has arrived. An organisation that isn't listed counts 0.
  const members = useOaOrgs(ctl).orgs.find(({ id }) => id === org)?.memberCount ?? 0
  const count = counted(members, tr('人'))
  // For an admin among 3 members this reads '管理员 · 3 人', and just '3 人' until the detail is ready,
  // since the role isn't to be relied on before.
  return <p className={styles.part}>{detail.isReady ? `${tr(roleNames[myRole])} · ${count}` : count}</p>
}

interface TilesProps {
  views: readonly (OfficePageName | OwnToolName)[]
  onView: (view: OfficeViewName) => void
  /** Marks the approvals. */
  waiting?: ReactNode
}

/**
 * Draws tiles for own tools and for office pages alike; the two kinds have separate tables, and
 * isOwnTool tells which one to look into.
 */
function Tiles({ views, onView, waiting }: TilesProps) {
  const tr = useTr()
  // One id is enough for all tiles, as only the inbox carries a mark.
  const waitingId = useId()
  return (
    <Card>
      <div className={styles.tiles}>
        {views.map((view) => {
          const { icon, title } = isOwnTool(view) ? ownTools[view] : officeViews[view]
          // A page may have a label that differs from its title. Own tools, and pages without a
          // label, fall back to the title.
          const name = tr((!isOwnTool(view) && officeViews[view].label) || title)
          // The aria-label replaces the content of the button as its name, so the badge would go
          // unheard if the tile didn't point to it as its description.
          const isMarked = view === 'inbox'
          return (
            <button
              key={view}
              type="button"
              className={styles.tile}
              aria-label={name}
              aria-describedby={isMarked ? waitingId : undefined}
              onClick={() => onView(view)}
            >
              <span className={styles.icon}>
                <Icon name={icon} size={24} full />
                {isMarked && <span id={waitingId}>{waiting}</span>}
              </span>
              {name}
            </button>
          )
        })}
      </div>
    </Card>
  )
}

/** What waits for the user in this organisation. */
function Waiting({ ctl, org }: { ctl: MultiNodeController; org: string }) {
  const tr = useTr()
  // The list is cut down to this one organisation first, so that the badge leaves out what waits
  // in the others.
  const { count, dot } = oaTodoBadge(useOaOrgs(ctl).orgs.filter(({ id }) => id === org))
  // The span around it stays in the tile, as an empty description.
  if (!count && !dot) return null
  return (
    <span className={styles.badge}>
      {count > 0 ? <Badge count={count} on="tab" /> : <BadgeDot label={tr('有新进展')} on="tab" />}
    </span>
  )
}
