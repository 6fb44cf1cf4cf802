/*
 * Builds an Organisation 'o1' over a test relay, and hands back the relay's own helpers along with
 * it.
 */
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { testRelay } from '#relay/testRelay.ts'
import { organisationFor } from './Organisation.ts'

/** An organisation with these members, over a relay that answers from a table beside. */
export function testOffice(detail: object, replies: Parameters<typeof testRelay>[1] = {}) {
  const path = '/app/oa/orgs/o1'
  // Later entries win: detail replaces single fields of the organisation, such as myRole, while
  // replies replaces or adds whole answers, such as a 503 for one path.
  const relay = testRelay('me', {
    'GET /app/oa/orgs': { orgs: [{ id: 'o1', name: '青桐设计', memberCount: 3 }], primaryOrg: 'o1' },
    [`GET ${path}`]: { members: [], departments: [], myRole: 'member', ...detail },
    [`GET ${path}/types`]: { types: [] },
    ...replies,
  })
  const ctl = Object.assign(relay.ctl, { changes: new Changes() }) as unknown as MultiNodeController
  return { ...relay, path, ctl, organisation: organisationFor(ctl, 'o1') }
}
