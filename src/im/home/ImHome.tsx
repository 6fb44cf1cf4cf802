import { type ComponentType, useRef, useState } from 'react'
import { useSwipeRowActions } from '#ui/gestures/useSwipeRowActions.ts'
import { Notice } from '#ui/kit/Notice.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { KeepAlivePane } from '#ui/panes/KeepAlivePane.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import type { PaneMotion } from '#ui/panes/paneEntry.ts'
import { useStore } from '#ui/useStore.ts'
import { InviteNotice } from '../chat/page/InviteNotice.tsx'
import { useIm } from '../Im.ts'
import { type HomeView, imViews } from '../places/Places.ts'
import { ChatsPane } from './chats/ChatsPane.tsx'
import { ContactsPane } from './contacts/ContactsPane.tsx'
import { HomeHeader } from './HomeHeader.tsx'
import styles from './ImHome.module.css'
import { ImSearchAllPage } from './search/ImSearchAllPage.tsx'

/** What each view of the home shows. One that isn't here isn't offered. */
const panes: { [View in HomeView]?: ComponentType } = {
  chats: ChatsPane,
  contacts: ContactsPane,
  moments: onDemand(async () => (await import('../moments/MomentsPane.tsx')).MomentsPane),
}

const offered = imViews.filter((view) => panes[view])

/** The first level of the messaging, and over it what a search there has found. */
export const ImHome = ({ wide }: { wide: boolean }) => (
  <PageStack
    list={<Views wide={wide} />}
    pages={useIm().places.hits}
    slides
    render={(page, back) => <ImSearchAllPage page={page} onBack={back} />}
  />
)

/** Chats, contacts and moments side by side. */
function Views({ wide }: { wide: boolean }) {
  const { places } = useIm()
  const { view: wanted } = useStore(places)
  const view = offered.includes(wanted) ? wanted : 'chats'
  const { motion, seen } = useVisits(view)
  const pager = useRef<HTMLDivElement>(null)
  const at = offered.indexOf(view)
  const show = (next: HomeView | undefined) => next && places.switchImView(next)
  useSwipeRowActions(pager, {
    enabled: !wide,
    canLeft: at < offered.length - 1,
    canRight: at > 0,
    onLeft: () => show(offered[at + 1]),
    onRight: () => show(offered[at - 1]),
  })
  return (
    <div className={styles.home} data-wide={wide || undefined}>
      <HomeHeader wide={wide} view={view} views={offered} />
      <HomeNotices />
      <div ref={pager} className={styles.pager}>
        {offered.map((name) => {
          const Pane = panes[name]!
          if (!seen.includes(name)) return null
          return (
            <KeepAlivePane key={name} active={name === view} motion={name === view ? motion : 'none'}>
              <Pane />
            </KeepAlivePane>
          )
        })}
      </div>
    </div>
  )
}

interface Visits {
  view: HomeView
  /** From which side it came in; the first one is simply there. */
  motion: PaneMotion
  /** Those that were shown stay as they were left. */
  seen: readonly HomeView[]
}

function useVisits(view: HomeView): Visits {
  const [last, setLast] = useState<Visits>({ view, motion: 'none', seen: [view] })
  if (last.view === view) return last
  const motion = imViews.indexOf(view) > imViews.indexOf(last.view) ? 'push' : 'pop'
  const next = { view, motion, seen: [...new Set([...last.seen, view])] } as const
  setLast(next)
  return next
}

/** What the messaging has to tell; an open chat beside the list tells it there. */
function HomeNotices() {
  const { messaging, places } = useIm()
  const { text } = useStore(messaging.notice)
  const { batches } = useStore(messaging.groups.additions)
  const isTold = useStore(places.pages, ({ open }) => open.at(-1)?.kind === 'chat')
  if (isTold) return null
  return (
    <div className={styles.notices}>
      {text && <Notice key={text}>{text}</Notice>}
      {batches.map((batch) => (
        <InviteNotice key={batch.id} batch={batch} />
      ))}
    </div>
  )
}
