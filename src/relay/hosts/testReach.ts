import { Changes } from '../changes.ts'
import type { HostReach } from '../multiNodeController.ts'

/** What `computerOf` needs of a controller besides its commands; all computers are there until a test says otherwise. */
export function testReach(username = 'me') {
  const changes = new Changes()
  let reach: HostReach = 'there'
  const ctl = {
    account: username,
    username,
    boundCloud: undefined,
    boundCloudCurrent: true,
    changes,
    cloudAssistTargets: [],
    commandBinary: async (): Promise<unknown> => ({}),
    httpAuth: () => ({ base: 'https://relay.example.org', token: 'token' }),
    moduleIdentity: () => undefined,
    onImStatus: () => () => {},
    reachOf: (_: string) => reach,
    supportsBinaryTransfer: () => false,
  }
  const go = (next: HostReach) => {
    reach = next
    changes.tell()
  }
  return { ctl, go }
}
