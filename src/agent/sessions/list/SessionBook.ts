import { OpenGroups } from '../rows/OpenGroups.ts'
import type { SessionPanel } from '../SessionPanel.ts'
import { HistorySearch } from '../search/HistorySearch.ts'
import { CodeHost, type SessionsController } from './CodeHost.ts'
import { HostFolder } from './HostFolder.ts'
import { HostSessions } from './HostSessions.ts'
import { SessionActions } from './SessionActions.ts'
import { SessionMarks } from './SessionMarks.ts'

/** All that the phone knows of a computer's coding sessions, for the life of their page. */
export class SessionBook {
  readonly host: CodeHost
  readonly sessions: HostSessions
  readonly history: HistorySearch
  readonly marks: SessionMarks
  readonly actions: SessionActions
  readonly groups: OpenGroups
  readonly folder: HostFolder

  constructor(ctl: SessionsController, device: string) {
    this.host = new CodeHost(ctl, device)
    this.sessions = new HostSessions(this.host)
    this.history = new HistorySearch(this.host)
    this.marks = new SessionMarks(this.host, () => this.#rows().map(({ id }) => id))
    this.actions = new SessionActions(this.host, this.sessions, this.history)
    this.groups = new OpenGroups(this.host.account, device)
    this.folder = new HostFolder(this.host)
  }

  /** The panel of a conversation that begins in a folder; `another` for whoever just had a new one. */
  begin(cwd: string, { another = false } = {}): SessionPanel {
    const { begun } = this.host
    const id = another ? begun.begin(cwd) : begun.resume(cwd)
    return { kind: 'chat', id, cwd, isNew: true }
  }

  #rows = () => this.sessions.snapshot().rows ?? []
}
