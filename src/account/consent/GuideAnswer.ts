import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { Store } from '#shared/Store.ts'
import { type PrivacyGuideConsent, storeConsentVersion } from './privacyConsent.ts'

interface State {
  busy: boolean
  error: string
  /** The version that was answered last, for phones that can't store it. */
  answered?: string
}

/** Takes the user's answer to the terms to the relay and keeps it on this phone. */
export class GuideAnswer extends Store<State> {
  constructor(private readonly ctl: Pick<MultiNodeController, 'httpAuth' | 'fetchHosted'>) {
    super({ busy: false, error: '' })
  }

  give = async ({ version, record }: PrivacyGuideConsent, agreed: boolean) => {
    if (this.snapshot().busy) return
    this.change({ busy: true, error: '' })
    const reply = record
      ? await (agreed
          ? accountRequest(this.ctl, 'POST', '/account/consent', { version, surface: 'privacy-guide' })
          : accountRequest(this.ctl, 'POST', '/account/identity/ack', { what: 'consent_declined' }))
      : undefined
    if (reply && !reply.ok) {
      this.change({ busy: false, error: reply.error })
      if (reply.code === 'consent_outdated') this.#refreshAccount()
      return
    }
    storeConsentVersion(version, 'server')
    this.change({ busy: false, answered: version })
    this.#refreshAccount()
  }

  #refreshAccount() {
    this.ctl.fetchHosted().catch(() => {})
  }
}
