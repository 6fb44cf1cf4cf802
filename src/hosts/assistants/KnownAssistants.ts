/*
 * Keeps the profiles of the user's assistants by computer, in one store for each sign-in. It
 * begins with the list remembered from before and asks the relay once somebody listens, when the
 * link is restored, and when an event tells of a changed profile. A good answer is remembered for
 * the next start and then shown.
 */
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { Store } from '#shared/Store.ts'
import { Reload } from '#shared/sync/Reload.ts'
import {
  type AssistantProfile,
  isAssistantProfileEvent,
  parseAssistantProfiles,
} from './assistantProfiles.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onIm' | 'onLinkRestored' | 'username'>

const byHost = (profiles: readonly AssistantProfile[]) =>
  new Map(profiles.map((profile) => [profile.hostId, profile]))

interface KnownProfiles {
  byHost: ReadonlyMap<string, AssistantProfile>
}

/** For whoever needs none: they aren't asked for then. */
export const noProfiles = {
  subscribe: () => () => {},
  snapshot: (): KnownProfiles => nobody,
}
/**
 * One shared object, so that whoever compares snapshots by identity never sees a change.
 */
const nobody: KnownProfiles = { byHost: new Map() }

/** How the assistants of the user's computers are called and look, by computer. */
class KnownAssistants extends Store<KnownProfiles> {
  readonly #reload = new Reload(() => this.#load())

  constructor(private readonly signIn: SignedIn<Ctl>) {
    // What is remembered is the plain list, without the record around it, which the parser takes
    // as well. Nothing readable gives an empty map.
    super({ byHost: byHost(parseAssistantProfiles(readImAux(signIn.me, 'assistantProfiles')) ?? []) })
  }

  protected override whileHeard() {
    const { ctl } = this.signIn
    const again = () => void this.#reload.refresh()
    const stops = [ctl.onIm((event) => isAssistantProfileEvent(event) && again()), ctl.onLinkRestored(again)]
    // Asks only after the listeners are in place, so a change told during the first request isn't
    // missed.
    again()
    return () => {
      for (const stop of stops) stop()
    }
  }

  async #load() {
    // A plain list, which it may be, would otherwise be taken for an empty record.
    const reply = await this.signIn.ask('GET', '/app/im/assistant-private/profiles', { as: 'oa' })
    const profiles = parseAssistantProfiles(reply?.ok)
    // A failed request keeps the known profiles, but an empty list is an answer and clears them.
    if (!profiles) return
    writeImAux(this.signIn.me, 'assistantProfiles', profiles)
    this.change({ byHost: byHost(profiles) })
  }
}

export const assistantProfilesFor = perSignIn((_: Ctl, _account, signIn) => new KnownAssistants(signIn))
