import type { HostRow } from '#relay/socket/frames.ts'
import { transcriptCacheKey, transcriptWindowCache } from '../../mirror/TranscriptCache.ts'
import { renameHostSession } from '../renameHostSession.ts'
import type { SessionListRow } from '../rows/sessionListRow.ts'
import type { HistorySearch } from '../search/HistorySearch.ts'
import type { CodeHost } from './CodeHost.ts'
import { clearSessionNotices } from './clearSessionNotices.ts'
import type { HostSessions, RowEdit } from './HostSessions.ts'

const renameTimeoutMs = 10_000

/** Changes sessions on their computer. What it doesn't do is thrown, and the list shows things as they are. */
export class SessionActions {
  constructor(
    private readonly host: CodeHost,
    private readonly sessions: HostSessions,
    private readonly search: HistorySearch,
  ) {}

  async togglePin({ id, pinnedAt }: SessionListRow) {
    this.host.checkReach()
    const edit = { pinnedAt: pinnedAt ? undefined : this.host.clock.now() }
    const telling = this.host.command('sessions.setPinned', { sessionId: id, pinned: !pinnedAt })
    await this.#edit(id, edit, telling)
  }

  async rename(id: string, title: string, { version }: Pick<HostRow, 'version'>) {
    const online = this.host.ctl.reachOf(this.host.device) === 'there'
    const command = (method: string, params: object) => this.host.command(method, params, renameTimeoutMs)
    const confirmed = await renameHostSession(command, { version, online }, id, title)
    await this.#edit(id, { title: confirmed }, Promise.resolve())
  }

  /** What the phone has of the session goes as soon as the computer has deleted it. */
  async delete(session: Pick<SessionListRow, 'id' | 'title'>) {
    await this.sessions.delete(session)
    clearSessionNotices(session.id, this.host)
    this.search.patch(session.id, 'deleted')
    this.#forgetCopies(session.id)
  }

  /** The session has become an AI colleague's, of whom the phone's copies know nothing. */
  async promoted(id: string) {
    this.search.patch(id, 'deleted')
    this.#forgetCopies(id)
    await this.sessions.reload()
  }

  #forgetCopies(id: string) {
    const { account, begun, mirror, mirrorScope } = this.host
    begun.forget([id])
    transcriptWindowCache.delete(transcriptCacheKey(account, mirrorScope.host, 'code', id))
    for (const forgotten of [mirror.deleteSession(id), mirror.clearLive(id)]) {
      forgotten.catch((error: unknown) => console.warn('The copy of a session stays on this phone', error))
    }
  }

  async #edit(id: string, edit: RowEdit, telling: Promise<unknown>) {
    await this.sessions.edit(id, edit, telling)
    this.search.patch(id, edit)
  }
}
