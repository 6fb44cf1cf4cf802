import { keptMeetings } from './meeting/keptMeetings.ts'
import { unfinishedRecordings } from './recorder/unfinishedRecordings.ts'
import { voiceDrafts } from './recorder/voiceDrafts.ts'
import { earlierChatRecordingKey, recordingKey } from './recordingKey.ts'

/** Drops every recording that the account hadn't sent. Chats know it by its name, assistants by its id. */
export async function forgetRecordings({ account, username }: { account: string; username: string }) {
  const starts = [account, username].map((owner) => recordingKey(owner, ''))
  starts.push(earlierChatRecordingKey(username, ''))
  for (const start of starts) keptMeetings.removeAll(start)
  await Promise.all(
    starts.flatMap((start) => [voiceDrafts.removeAll(start), unfinishedRecordings.removeAll(start)]),
  )
}
