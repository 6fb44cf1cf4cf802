import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { useOaOrgs } from '#people/organisations/useOaOrgs.ts'
import { onceInSight } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useLateWord } from '#ui/layers/lateWord.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import type { OfficeTarget } from '#ui/rooms.ts'
import { tellNews } from '#ui/tellNews.ts'
import { lastOrganisationOf } from '../lastOrganisation.ts'
import type { OfficePageName, OfficeViewName, OwnToolName } from '../OfficeView.ts'
import { organisationFor } from '../Organisation.ts'
import { ownDepartures } from '../people/ownDepartures.ts'
import { NewOrganisationSheet } from './NewOrganisationSheet.tsx'
import styles from './OaScreen.module.css'
import { OfficeHome } from './OfficeHome.tsx'
import { OfficePage } from './OfficePage.tsx'
import { OrgSwitcher } from './OrgSwitcher.tsx'
import { isOwnTool } from './ownTools.ts'

interface Place {
  view?: OfficePageName | OwnToolName
  target?: OfficeTarget
}

interface Props {
  ctl: MultiNodeController
  /** Another object each time that somebody opens the office. */
  place: Place
  onBack: () => void
}

/** One that stands open. Opened once more it is another one, so that nothing typed into the first is lost. */
interface OpenPlace extends Place {
  at: number
  /** The organisation that it is about, whichever the home page shows. */
  org?: string
}

const noticeMs = 4500
const home = { at: 0 }
let opened = 0

const openedAt = ({ target, view }: Place): OpenPlace =>
  view ? { view, target, org: target?.org, at: ++opened } : home

/** The user's organisations: a home page, and all that can be done there. */
export function OaScreen({ ctl, place, onBack }: Props) {
  const tr = useTr()
  const { loaded, error, orgs, primaryOrg } = useOaOrgs(ctl)
  const [pages] = useState(() => new OpenPages<OpenPlace>(({ at }) => `${at}`))
  /** What the office was opened at stands alone: Back leaves the office, as long as nobody went home. */
  const [entry, setEntry] = useState(() => openedAt(place))
  const [chosen, choose] = useState(place.target?.org)
  const [last] = useState(() => lastOrganisationOf(ctl).get())
  const founding = useOver()
  const switching = useOver<OpenPlace>()
  const [notice, say] = usePassingNotice()

  const isListed = (org: string | undefined) => orgs.some(({ id }) => id === org)
  const current = [chosen, place.target?.org, last, primaryOrg, orgs[0]?.id].find(isListed)
  if (loaded && current !== chosen) choose(current)

  const seen = useRef({ orgs, current })
  /** Whoever is no longer in an organisation hears of it, and doesn't stand in the pages of another one. */
  const leaveFormer = useEffectEvent(() => {
    const before = seen.current
    seen.current = { orgs, current }
    const formerOf = ({ org, view }: OpenPlace) => {
      if (view && isOwnTool(view)) return
      const shown =
        before.orgs.find(({ id }) => id === org) ?? before.orgs.find(({ id }) => id === before.current)
      return isListed(shown?.id) ? undefined : shown
    }
    const former = [entry, ...pages.snapshot().open].map(formerOf).find((org) => org !== undefined)
    if (!loaded || !former) return
    pages.keep((page) => !formerOf(page))
    if (formerOf(entry)) setEntry(home)
    if (!ownDepartures.delete(organisationFor(ctl, former.id)))
      say(fillPlaceholders(tr('你已不在「{name}」'), { name: former.name }))
  })
  useLayoutEffect(() => leaveFormer(), [orgs, current])

  const placed = useRef(place)
  const show = useEffectEvent((next: Place) => {
    if (placed.current === next) return
    placed.current = next
    const page = openedAt(next)
    if (page !== home) pages.open(page)
  })
  useEffect(() => show(place), [place])

  const goHome = () => pages.arrange([], (isDone) => isDone && setEntry(home))
  const goTo = (from: OpenPlace, view: OfficeViewName) => {
    const { open } = pages.snapshot()
    const at = open.indexOf(from)
    if (at < 0 && from !== entry) return
    if (view === 'home') {
      const isCovered = at >= 0 && at < open.length - 1
      // Whoever has opened something else meanwhile stays there.
      return isCovered ? pages.keep((other) => other !== from) : goHome()
    }
    const page = { ...openedAt({ view }), org: orgOf(from) }
    // What an approval that is filed late leads to comes below whatever was opened meanwhile.
    pages.arrange([...open.slice(0, Math.max(0, at)), page, ...open.slice(at + 1)])
  }
  const orgOf = ({ org }: OpenPlace) => (isListed(org) ? org : current)
  const switchTo = (page: OpenPlace, org: string) => {
    choose(org)
    lastOrganisationOf(ctl).keep(org)
    const moved = { ...page, org, target: undefined }
    if (page === home) return
    if (page === entry) setEntry(moved)
    else pages.arrange(pages.snapshot().open.map((other) => (other === page ? moved : other)))
  }
  const pageFor = (page: OpenPlace, back: () => void) => {
    const shared = {
      ctl,
      org: orgOf(page),
      say,
      onBack: back,
      onCreate: () => founding.open(true),
      ...(orgs.length > 1 && { onSwitchOrg: () => switching.open(page) }),
      onView: (view: OfficeViewName) => goTo(page, view),
    }
    if (!page.view) return <OfficeHome key={shared.org} {...shared} />
    const isForeign = page.target?.org !== undefined && loaded && !error && !isListed(page.target.org)
    return (
      <OfficePage
        key={isOwnTool(page.view) ? page.at : `${page.at} ${shared.org}`}
        {...shared}
        view={page.view}
        target={page.target}
        isForeign={isForeign}
      />
    )
  }
  return (
    <>
      <PageStack list={pageFor(entry, onBack)} pages={pages} render={pageFor} />
      {notice}
      <Opened over={founding}>{(_, close) => <NewOrganisationSheet ctl={ctl} close={close} />}</Opened>
      <Opened over={switching}>
        {(page, close) => (
          <OrgSwitcher
            orgs={orgs}
            current={orgOf(page)}
            close={close}
            onChoose={(org) => {
              close()
              switchTo(page, org)
            }}
          />
        )}
      </Opened>
    </>
  )
}

/** One notice at a time: how something went that a page has done. Whoever has left the office hears it elsewhere. */
function usePassingNotice() {
  const tr = useTr()
  const [notice, setNotice] = useState<{ text: string; turn: number }>()
  const order = useLateWord()
  const say = (text: string) => {
    // Told twice, it is heard twice.
    setNotice((last) => ({ text, turn: (last?.turn ?? 0) + 1 }))
    order(tr('组织'))(text)
  }
  useEffect(
    () => notice && onceInSight(() => systemClock.after(noticeMs, () => setNotice(undefined))),
    [notice],
  )
  const shown = notice && (
    <div key={notice.turn} ref={tellNews} role="status" className={styles.notice}>
      {notice.text}
    </div>
  )
  return [shown, say] as const
}
