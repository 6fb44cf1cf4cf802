import { tr } from '#i18n/locale.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { LateController, SignedIn } from '#relay/http/SignedIn.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { cloudWorkspaceIdentity } from '#shared/hosts/cloudIdentity.ts'
import { isRecord } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { VisiblePolling } from '#shared/sync/VisiblePolling.ts'

const pollMs = 30_000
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

/** The workspaces that the account has in the cloud, as the relay listed them last; none until it has. */
export class CloudWorkspaceHosts extends Store<{ rows?: readonly HostRow[] }> {
  /** One for all who listen, one after the other: an older answer never comes after a newer one. */
  readonly #polling = new VisiblePolling(() => this.load(), pollMs)

  constructor(private readonly signIn: Pick<SignedIn, 'ask' | 'onRelayKnown'>) {
    super({})
  }

  protected override whileHeard() {
    const { look } = this.#polling
    const stops = [this.signIn.onRelayKnown(look), onPageSeen(look)]
    this.#polling.start()
    return () => {
      for (const stop of stops) stop()
      this.#polling.stop()
    }
  }

  /** What fails leaves them as they are. */
  load = async () => {
    const reply = await this.signIn.ask('GET', '/cloud/workspaces', { as: 'account', timeoutMs })
    if (!Array.isArray(reply?.ok?.workspaces)) return
    this.takeLoaded({ rows: reply.ok.workspaces.flatMap((workspace) => readRow(workspace) ?? []) })
  }
}

export const cloudWorkspaceHostsFor = perSignIn(
  (_: LateController, _account, signIn) => new CloudWorkspaceHosts(signIn),
)
