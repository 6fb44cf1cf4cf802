import { tr } from '#i18n/locale.ts'
import { type LateController, signedInTo } from '#relay/http/SignedIn.ts'
import { signInKey } from '#relay/http/signIn.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { cloudWorkspaceIdentity } from '#shared/hosts/cloudIdentity.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'

const timeoutMs = 12_000
const gone: readonly unknown[] = ['deleted', 'deleting']

/** A workspace in the cloud as a row among the computers. */
function readRow(workspace: unknown): HostRow | undefined {
  if (!isRecord(workspace) || gone.includes(workspace.state)) return
  const identity = cloudWorkspaceIdentity(workspace)
  if (!identity) return
  const name = typeof workspace.name === 'string' ? workspace.name.trim() : ''
  return {
    device: identity.hostDeviceId,
    name: name || tr('云 Nimbra · ') + identity.workspaceId.slice(0, 8),
    platform: 'cloud',
    online: workspace.state === 'ready',
  }
}

/** The workspaces that the account has in the cloud, as the relay listed them last. */
export class CloudWorkspaceHosts extends Store<{ owner: string; rows: readonly HostRow[] }> {
  #asking = ''

  constructor(
    private readonly ctl: LateController,
    private readonly isHidden = () => document.hidden,
  ) {
    super({ owner: '', rows: [] })
  }

  /** Asks for them, unless nobody looks or that is under way; what fails leaves them as they are. */
  load = async () => {
    const owner = signInKey(this.ctl)
    if (!this.ctl.httpAuth() || this.isHidden() || this.#asking === owner) return
    this.#asking = owner
    const reply = await signedInTo(this.ctl).ask('GET', '/cloud/workspaces', { as: 'account', timeoutMs })
    if (this.#asking === owner) this.#asking = ''
    if (!Array.isArray(reply?.ok?.workspaces)) return
    const rows = reply.ok.workspaces.flatMap((workspace) => readRow(workspace) ?? [])
    if (JSON.stringify({ owner, rows }) !== JSON.stringify(this.snapshot())) this.change({ owner, rows })
  }
}
