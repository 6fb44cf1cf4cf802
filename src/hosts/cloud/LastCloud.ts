import { knownAccount } from '#account/knownAccount.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import type { CloudWorkspace } from '#relay/cloud/workspaces.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { type CloudIdentity, parseCloudIdentityLoose } from '#shared/hosts/cloudIdentity.ts'
import { parseJson } from '#shared/json.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/**
 * Which assistant in the cloud could be talked to last: while it can't be reached, also after a restart of the app, the
 * phone's copy of that conversation can be read.
 */
export class LastCloud {
  constructor(
    private readonly ctl: Pick<MultiNodeController, 'account' | 'username' | 'httpAuth'>,
    private readonly store: KeyValueStore = keyValue,
  ) {}

  get cloudPreviewKey() {
    const base = withoutEnding(this.ctl.httpAuth()?.base ?? '', '/')
    return `tovra.cloud.preview:${JSON.stringify([base, knownAccount(this.ctl)])}`
  }

  read = () => parseCloudIdentityLoose(parseJson(this.store.get(this.cloudPreviewKey) ?? ''))

  forget = () => this.store.remove(this.cloudPreviewKey)

  /** Follows what the relay tells: a generation that never got ready had no conversation yet. */
  follow(workspace: CloudWorkspace | undefined): CloudIdentity | undefined {
    const last = this.read()
    const { identity, state, workspaceId } = workspace ?? {}
    if (identity && state === 'ready') {
      if (last?.generation !== identity.generation || last.workspaceId !== workspaceId)
        this.store.set(this.cloudPreviewKey, JSON.stringify(identity))
      return identity
    }
    if (last && last.workspaceId === workspaceId && state !== 'deleting') return last
    if (last) this.forget()
    return undefined
  }
}
