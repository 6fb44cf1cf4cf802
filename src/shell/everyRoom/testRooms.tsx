import { type ReactNode, useEffect } from 'react'
import { setEnterSends } from '#composer/sendMode.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { ImContext } from '#im/Im.ts'
import { MobileIM } from '#im/MobileIM.tsx'
import { Places } from '#im/places/Places.ts'
import { officeViews } from '#oa/hub/officeViews.ts'
import type { OfficePageName } from '#oa/OfficeView.ts'
import { type Organisation, organisationFor } from '#oa/Organisation.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { GroupWorkbench } from '#workbench/screen/GroupWorkbench.tsx'
import { type Workbench, workbenchFor } from '#workbench/Workbench.ts'
import type { Here } from './testScreenPhone.ts'

export type Draw = (close: Close) => ReactNode
export type Opens = (here: Here) => Draw | Promise<Draw>

export const nothing = () => {}

/** The notices of the office, oldest first. */
export const said: string[] = []

/** Looks at the same things each time, rather than at new ones of their kind. */
export function once(open: Opens): Opens {
  let opened: ReturnType<Opens> | undefined
  return (here) => {
    opened ??= open(here)
    return opened
  }
}

/** The same for whoever has Enter make lines. */
export const withSendButton =
  (open: Opens): Opens =>
  async (here) => {
    const draw = await open(here)
    return (close) => <WithSendButton>{draw(close)}</WithSendButton>
  }

function WithSendButton({ children }: { children: ReactNode }) {
  useEffect(() => {
    setEnterSends(false)
    return () => setEnterSends(true)
  }, [])
  return children
}

/** The owner of an organisation looks at one of its pages, once there is something to see. */
export const office =
  (page: OfficePageName, prepare?: (organisation: Organisation, here: Here) => Promise<unknown>): Opens =>
  async (here) => {
    const { control, ctl, order } = here
    const { org = '' } = await order('organisation', { people: 5 })
    await order('shift', { org, workdays: [0, 1, 2, 3, 4, 5, 6] })
    for (const month of ['2026-04', '2026-05']) await control('payroll', { org, month })
    const organisation = organisationFor(ctl, org)
    await Promise.all([organisation.reloadRole(), organisation.reloadTypes(), prepare?.(organisation, here)])
    const { View } = officeViews[page]
    const say = (text: string) => void said.push(text)
    return () => <View organisation={organisation} say={say} onBack={nothing} onView={nothing} />
  }

/** A group at work. */
export const bench =
  (
    draw: (workbench: Workbench, ctl: Here['ctl']) => ReactNode,
    prepare?: (workbench: Workbench) => Promise<unknown>,
  ): Opens =>
  async ({ ctl, order }) => {
    const { conv = '' } = await order('busyWorkbench')
    const workbench = workbenchFor(ctl, conv)
    await prepare?.(workbench)
    return () => draw(workbench, ctl)
  }

/** A part of the messaging. */
export const chats =
  (draw: Draw): Opens =>
  ({ ctl }) => {
    const messaging = messagingFor(ctl)
    const im = { ctl, messaging, places: new Places(messaging) }
    return (close) => <ImContext value={im}>{draw(close)}</ImContext>
  }

/** The tab of chats, with two groups. */
export const chatTab: Opens = async ({ ctl, order }) => {
  const { chats } = messagingFor(ctl)
  await chats.refreshConversations()
  const isThere = (title: string) => chats.snapshot().rows.some((row) => row.title === title)
  // The newest chats are on top, those without a message far below.
  for (const title of ['徒步', '露营']) {
    if (isThere(title)) continue
    const { conv } = await order('group', { title, members: ['lin'] })
    await order('message', { from: ctl.username, conv, text: '一起去？' })
  }
  await chats.refreshConversations()
  return () => <MobileIM ctl={ctl} wide={false} />
}

export const groupWorkbench = (prepare?: (workbench: Workbench) => Promise<unknown>) =>
  bench(
    ({ conv }, ctl) => (
      <GroupWorkbench ctl={ctl} place={{ room: 'workbench', conv, title: '门店月报' }} onBack={nothing} />
    ),
    prepare,
  )

export const workbench = groupWorkbench()
