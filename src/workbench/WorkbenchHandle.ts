import { rosterFor } from '#people/roster/Roster.ts'
import { computerOf } from '#relay/hosts/computerOf.ts'
import { imApi } from '#relay/http/imApi.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type ActivityQuestion, liveActivity } from './api/liveActivity.ts'
import { resultsApi } from './api/resultsApi.ts'
import { workbenchApi } from './api/workbenchApi.ts'
import { workbenchRequest } from './api/workbenchRequest.ts'
import { boundTo } from './boundTo.ts'
import { groupRosterLoader } from './roster/groupRosterLoader.ts'

/** The workbench of an open group, for as long as the same person is signed in. */
export function workbenchHandle(ctl: MultiNodeController, conv: string) {
  const signIn = boundTo(ctl)
  const request = workbenchRequest(signIn)
  const me = accountKeyOf(ctl)
  const { participants, ...results } = resultsApi(request, { conv })
  const workbench = workbenchApi(request, conv)
  const get = (path: string) => imApi(signIn, 'GET', path)
  const ask = async ({ hostId, ...question }: ActivityQuestion, timeoutMs: number) => {
    if (!signIn.isSame()) return undefined
    const params = { world: 'code', ...question, hostId }
    return computerOf(ctl, hostId)
      .command('colleagues.activity', params, timeoutMs)
      .catch(() => undefined)
  }
  const colleagueOf = (id: string) =>
    rosterFor(ctl)
      .snapshot()
      .rows.find((colleague) => colleague.id === id)
  return {
    ...results,
    workbench: {
      ...workbench,
      activity: liveActivity({ me, activity: workbench.activity, colleagueOf, ask }),
    },
    participants: groupRosterLoader(me, conv, {
      participants,
      group: () => get(`/app/im/groups/${encodeURIComponent(conv)}`),
      remarks: () => get('/app/im/remarks'),
      nicknames: () => get('/app/im/nicknames'),
      orgs: () => get('/app/oa/orgs'),
      org: (id) => get(`/app/oa/orgs/${encodeURIComponent(id)}`),
    }),
  }
}

export type WorkbenchHandle = ReturnType<typeof workbenchHandle>
