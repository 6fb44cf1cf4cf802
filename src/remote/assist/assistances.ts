/*
 * Hands out one FollowedAssistance per session id, so that whatever shows a session shares its
 * polling, its last record and its `isAskedHere`. They all work with the same requests and news of
 * one controller.
 */
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isRecord } from '#shared/records.ts'
import { assistanceRequests } from './assistanceRequests.ts'
import { type AssistanceSurroundings, FollowedAssistance } from './FollowedAssistance.ts'
import { openFriendComputer } from './openFriendComputer.ts'

/** The sessions that cards and sheets show, each by its id. */
export const assistancesFor = perSignIn((ctl: MultiNodeController, me) => {
  const followed = new Map<string, FollowedAssistance>()
  const surroundings: AssistanceSurroundings = {
    me,
    requests: assistanceRequests(ctl),
    openComputer: (session) => openFriendComputer(session, me),
    onNews(id, listener) {
      // Chat news carries no id here, so it makes every listening session look again; state frames
      // count only for their own session.
      const stops = [
        ctl.onIm(listener),
        ctl.onRemoteAssistanceState((session) => isRecord(session) && session.id === id && listener()),
      ]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
  return (id: string) => {
    const session = followed.get(id) ?? new FollowedAssistance(id, surroundings)
    followed.set(id, session)
    return session
  }
})
