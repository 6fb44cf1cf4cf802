import { useEffect } from 'react'
import { oaSpecialistFor } from '#oa/specialist/OaSpecialist.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { TabNavigator } from './TabNavigator.ts'

/** The office's assistant, who leads the user along when the conversation moves to another computer. */
export function useSpecialist(ctl: MultiNodeController, navigator: TabNavigator) {
  const specialist = useController(ctl, oaSpecialistFor)
  useEffect(
    () =>
      specialist.follow({
        shown() {
          const { colleague, tab } = navigator.snapshot()
          return tab === 'colleagues' && colleague
            ? { session: colleague.session, host: colleague.host.device }
            : undefined
        },
        subscribe: navigator.subscribe,
        open: (host, session) => navigator.openColleague(host, session),
        leave: () => navigator.goBack(),
      }),
    [specialist, navigator],
  )
}
