import { perSignIn } from '#relay/http/perSignIn.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { Store } from '#shared/Store.ts'
import { type AssistantProfile, fetchAssistantProfiles, readAssistantProfiles } from './assistantProfiles.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onLinkRestored' | 'username'>

const byHost = (profiles: readonly AssistantProfile[]) =>
  new Map(profiles.map((profile) => [profile.hostId, profile]))

/** How the assistants of the user's computers are called and look, by computer. */
class KnownAssistants extends Store<{ byHost: ReadonlyMap<string, AssistantProfile> }> {
  constructor(
    private readonly ctl: Ctl,
    private readonly account: string,
  ) {
    super({ byHost: byHost(readAssistantProfiles(readImAux(account, 'assistantProfiles')) ?? []) })
  }

  protected override whileHeard() {
    void this.#load()
    return this.ctl.onLinkRestored(() => void this.#load())
  }

  async #load() {
    const isSame = sameSignIn(this.ctl)
    const profiles = await fetchAssistantProfiles(this.ctl)
    if (!profiles || !isSame()) return
    writeImAux(this.account, 'assistantProfiles', profiles)
    this.change({ byHost: byHost(profiles) })
  }
}

export const assistantProfilesFor = perSignIn((ctl: Ctl, account) => new KnownAssistants(ctl, account))
