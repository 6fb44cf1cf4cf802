/*
 * Connects the specialist to the navigator for as long as the component is mounted. The specialist
 * asks `shown` what is in view, hears of changes through `subscribe`, and moves the user with
 * `open` or `leave`.
 */
import { useEffect } from 'react'
import { oaSpecialistFor } from '#oa/specialist/OaSpecialist.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { openRooms } from '#ui/rooms.ts'
import type { TabNavigator } from './TabNavigator.ts'

/** The office's assistant, who leads the user along when the conversation moves to another computer. */
export function useSpecialist(ctl: MultiNodeController, navigator: TabNavigator) {
  const specialist = useController(ctl, oaSpecialistFor)
  useEffect(
    () =>
      specialist.follow({
        shown() {
          const { colleague, tab } = navigator.snapshot()
          // Any open room but `specialist` counts as covering the conversation, which then is
          // reported as not shown.
          const isCovered = openRooms.snapshot().open.some(({ room }) => room !== 'specialist')
          return tab === 'colleagues' && colleague && !isCovered
            ? { session: colleague.session, host: colleague.host.device }
            : undefined
        },
        subscribe(listener) {
          // `shown` reads both stores, so both must notify; otherwise closing a room would go
          // unnoticed.
          const stops = [navigator.subscribe(listener), openRooms.subscribe(listener)]
          return () => {
            for (const stop of stops) stop()
          }
        },
        open: (host, session) => navigator.openColleague(host, session),
        leave: () => navigator.goBack(),
      }),
    [specialist, navigator],
  )
}
