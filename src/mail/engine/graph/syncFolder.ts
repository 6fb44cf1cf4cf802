import { countOf } from '#shared/records.ts'
import type { MailSyncProgress } from '../mailRecords.ts'
import type { GraphClient } from './GraphClient.ts'
import { type GraphFolder, type GraphMailIndex, type GraphRow, rowsAtMost } from './graphIndex.ts'
import { graphWellKnownFolders, readGraphRow } from './graphValues.ts'

const pagesAtMost = 101
const texts = {
  endless: 'Microsoft mail pagination did not advance',
  tooMany: 'Microsoft mail pagination exceeds its limit',
  noList: 'Microsoft mail list is invalid',
}

const newUidValidity = () => crypto.getRandomValues(new Uint32Array(1))[0] || 1

function folderOf({ folders }: GraphMailIndex, mailbox: string): GraphFolder {
  folders[mailbox] ??= {
    folder: { path: mailbox, count: 0, unread: 0, uidValidity: newUidValidity() },
    rows: [],
    nextUid: 1,
  }
  return folders[mailbox]
}

interface Surroundings {
  client: GraphClient
  now(): number
  /** Some mails more are in the index. */
  onPage(progress: Pick<MailSyncProgress, 'mailbox' | 'loaded' | 'total' | 'available'>): void
}

/** Brings the newest mails of a folder into the index; a mail that is known keeps its number. */
export async function syncFolder(
  index: GraphMailIndex,
  mailbox: keyof typeof graphWellKnownFolders,
  { client, now, onPage }: Surroundings,
) {
  const place = `/me/mailFolders/${graphWellKnownFolders[mailbox]}`
  const counts = await client.get(`${place}?$select=totalItemCount,unreadItemCount`)
  const state = folderOf(index, mailbox)
  const { folder } = state
  const { uidValidity } = folder
  folder.count = countOf(counts.totalItemCount)
  folder.unread = countOf(counts.unreadItemCount)

  const known = new Map(state.rows.map((row) => [row.graphId, row.uid]))
  const collected = new Map<string, GraphRow>()
  const first = `${place}/messages?$top=50&$orderby=receivedDateTime%20desc&$select=id,subject,from,toRecipients,receivedDateTime,sentDateTime,bodyPreview,isRead`
  for await (const entries of client.pages(first, pagesAtMost, texts)) {
    for (const entry of entries) {
      const row = readGraphRow(entry, { mailbox, uidValidity, uid: 0 })
      // Mail that comes in meanwhile pushes others from one page to the next.
      if (!row.graphId || collected.has(row.graphId) || collected.size >= rowsAtMost) continue
      row.uid = known.get(row.graphId) ?? state.nextUid++
      collected.set(row.graphId, row)
    }
    const earlier = state.rows.filter(({ graphId }) => !collected.has(graphId))
    state.rows = [...collected.values(), ...earlier].slice(0, rowsAtMost)
    const loaded = collected.size
    const available = Math.max(folder.count, loaded)
    onPage({ mailbox, loaded, total: Math.min(available, rowsAtMost), available })
    if (loaded >= rowsAtMost) break
  }
  state.rows = [...collected.values()]
  folder.lastSuccessAt = now()
}
