import { keptMeetings } from './meeting/keptMeetings.ts'
import { unfinishedRecordings } from './recorder/unfinishedRecordings.ts'
import { voiceDrafts } from './recorder/voiceDrafts.ts'

/** Drops every recording that the account hadn't sent. Their keys begin with it. */
export async function forgetRecordings({ account }: { account: string }) {
  const start = `${account}|`
  keptMeetings.removeAll(start)
  await Promise.all([voiceDrafts.removeAll(start), unfinishedRecordings.removeAll(start)])
}
