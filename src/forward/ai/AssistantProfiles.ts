/*
 * Keeps the profiles of the user's assistants in a store, as a map by host ID that starts empty
 * and that each successful fetch replaces whole.
 */
import { type AssistantProfile, fetchAssistantProfiles } from '#hosts/assistants/assistantProfiles.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onLinkRestored' | 'username'>

/** How the assistants of the user's computers are called, by computer. */
class AssistantProfiles extends Store<{ byHost: ReadonlyMap<string, AssistantProfile> }> {
  constructor(private readonly ctl: Ctl) {
    super({ byHost: new Map() })
  }

  /**
   * One load starts at once and another each time the link is restored; what is returned ends that
   * subscription.
   */
  protected override whileHeard() {
    void this.#load()
    return this.ctl.onLinkRestored(() => void this.#load())
  }

  async #load() {
    // Taken before the request, so that a reply arriving after the sign-in has changed is dropped.
    const isSame = sameSignIn(this.ctl)
    const profiles = await fetchAssistantProfiles(this.ctl)
    if (profiles && isSame())
      this.change({ byHost: new Map(profiles.map((profile) => [profile.hostId, profile])) })
  }
}

export const assistantProfilesFor = perSignIn((ctl: Ctl) => new AssistantProfiles(ctl))
