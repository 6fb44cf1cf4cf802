import { useEffect, useRef, useState } from 'react'
import { useController } from '#relay/useController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { followOnboarding, type OnboardingController, reportOnboardingSeen } from './onboarding.ts'

/** Whether the assistant of the computer has greeted the user, who hasn't looked yet. */
export function useAssistantOnboardingUnread(ctl: OnboardingController, host: string | undefined) {
  const place = useOnboardingPlace(ctl, host)
  const [unreadAt, setUnreadAt] = useState('')
  useEffect(() => {
    if (!host || !place) return
    return followOnboarding(ctl, host, ({ status }) => setUnreadAt(status === 'unread' ? place : ''))
  }, [ctl, host, place])
  return place !== '' && unreadAt === place
}

/** While active, lets the computer know once that its greeting was seen. */
export function useMarkOnboardingSeen(ctl: OnboardingController, host: string | undefined, active: boolean) {
  const place = useOnboardingPlace(ctl, host)
  const reported = useRef(new Set<string>())
  useEffect(() => {
    if (!active || !host || !place || reported.current.has(place)) return
    return reportOnboardingSeen(ctl, host, () => reported.current.add(place))
  }, [ctl, host, place, active])
}

/** Names the account on the computer; assistants in the cloud greet nobody. */
function useOnboardingPlace(ctl: OnboardingController, host: string | undefined) {
  const account = useController(ctl, (ctl) => ctl.account)
  return account && host && !isCloudHostId(host) ? `${account}|${host}` : ''
}
