/*
 * Draws the header that the views of the home share, with the switcher between them and the plus
 * menu. On a narrow screen the switcher sits inside the header; on a wide one a title takes its
 * place and the switcher moves below. The switcher gathers its counts and news from the contacts
 * and the moments.
 */
import { useTr } from '#i18n/locale.ts'
import { momentsFor } from '#moments/Moments.ts'
import { useContacts } from '#people/contacts/useContacts.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { ViewSwitcher } from '#ui/kit/ViewSwitcher.tsx'
import { useStore } from '#ui/useStore.ts'
import { useIm } from '../Im.ts'
import type { HomeView } from '../places/Places.ts'
import styles from './HomeHeader.module.css'
import { PlusMenu } from './plus/PlusMenu.tsx'

/**
 * These are the keys for tr, translated only when drawn.
 */
const labels: Record<HomeView, string> = { chats: '会话', contacts: '通讯录', moments: '朋友圈' }

interface Props {
  wide: boolean
  view: HomeView
  views: readonly HomeView[]
}

export function HomeHeader({ wide, view, views }: Props) {
  const tr = useTr()
  const switcher = <ImViewSwitcher view={view} views={views} />
  const plus = <PlusMenu view={view} wide={wide} />
  if (!wide) return <PageHeader large views={switcher} actions={plus} />
  return (
    <>
      <PageHeader large title={tr('聊天')} actions={plus} />
      <div className={styles.switcher}>{switcher}</div>
    </>
  )
}

/** Leads from one view to the next, and tells what is new there. */
function ImViewSwitcher({ view, views }: Pick<Props, 'view' | 'views'>) {
  const tr = useTr()
  const { ctl, places } = useIm()
  const { incoming } = useContacts(ctl)
  const { notices, unseen } = useStore(momentsFor(ctl).news)
  const counts: Partial<Record<HomeView, number>> = { contacts: incoming.length, moments: notices }
  // The later entry wins: with 2 notices and 5 unseen posts the text is about the notices. Unseen
  // posts aren't announced while moments is open, but notices are.
  const news: Partial<Record<HomeView, string>> = {
    ...(unseen > 0 && view !== 'moments' && { moments: tr('有新动态') }),
    ...(notices > 0 && { moments: tr('有互动消息') }),
  }
  return (
    <ViewSwitcher
      label={tr('聊天')}
      views={views.map((id) => ({ id, label: tr(labels[id]), count: counts[id], news: news[id] }))}
      current={view}
      onChange={places.switchImView}
    />
  )
}
