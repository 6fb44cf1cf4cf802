/*
 * Binds a sign-in and a group to the calls that the workbench makes, and returns them as one
 * handle. Records go through a shared request function, the roster through plain GETs, and
 * questions about current work to the computer a colleague works on. What liveActivity needs is
 * passed in as functions, so the account and the roster are looked up at the time of each
 * question.
 */
import { knownAccount } from '#account/knownAccount.ts'
import { rosterFor } from '#people/roster/Roster.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type ActivityQuestion, liveActivity } from './api/liveActivity.ts'
import { resultsApi } from './api/resultsApi.ts'
import { workbenchApi } from './api/workbenchApi.ts'
import { workbenchRequest } from './api/workbenchRequest.ts'
import { groupRosterLoader } from './people/groupRosterLoader.ts'

/** Everything that the relay and the colleagues' computers are asked for the workbench of a group. */
export function workbenchHandle(signIn: SignedIn<MultiNodeController>, conv: string) {
  const { ctl, isCurrent, me } = signIn
  const request = workbenchRequest(signIn)
  // An answer of null or undefined becomes an empty record; a failed request still rejects.
  const get = async (path: string) => (await signIn.ask('GET', path)) ?? {}
  // hostId picks the computer and is also sent along with the question. After the sign-in has
  // ended nothing is asked, and a rejected command counts as no answer, so the relay's summary
  // stands without details.
  const ask = async ({ hostId, ...question }: ActivityQuestion, timeoutMs: number) => {
    if (!isCurrent()) return undefined
    const params = { world: 'code', ...question, hostId }
    return computerOf(ctl, hostId)
      .command('colleagues.activity', params, timeoutMs)
      .catch(() => undefined)
  }
  const colleagueOf = (id: string) =>
    rosterFor(ctl)
      .snapshot()
      .rows.find((colleague) => colleague.id === id)
  const account = () => knownAccount(ctl)
  // participants is taken out because the loader below combines it with names and orgs; callers
  // find it beside results, not in it.
  const { participants, ...results } = resultsApi(request, { conv })
  return {
    results,
    /** Its spaces, tasks and assistant, and who is at work. */
    workbench: workbenchApi(request, conv, (activity) =>
      liveActivity({ account, activity, colleagueOf, ask }),
    ),
    /** Who takes part; `true` reads it anew. */
    participants: groupRosterLoader(me, conv, {
      participants,
      // Encoded, since a slash or question mark in the id would otherwise change the path.
      group: () => get(`/app/im/groups/${encodeURIComponent(conv)}`),
      remarks: () => get('/app/im/remarks'),
      nicknames: () => get('/app/im/nicknames'),
      orgs: () => get('/app/oa/orgs'),
      org: (id) => get(`/app/oa/orgs/${encodeURIComponent(id)}`),
    }),
  }
}

export type WorkbenchHandle = ReturnType<typeof workbenchHandle>
