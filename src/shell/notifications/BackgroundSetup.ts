import { configureBackgroundService } from '#platform/plugins/backgroundService.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

type Session = Pick<MultiNodeController, 'account' | 'backgroundApiAuth' | 'backgroundSocketUrl' | 'username'>

/**
 * What the phone's background service needs to know: where to connect, which the session tells, and which
 * conversations are muted and how they are called, which the messaging tells as soon as it knows.
 */
export class BackgroundSetup {
  #conversations = { account: '', muted: [] as string[], labels: {} as Record<string, string> }

  connect(session: Session) {
    const account = accountKeyOf(session)
    const isOwn = this.#conversations.account === account
    const { muted, labels } = isOwn ? this.#conversations : { muted: [], labels: {} }
    const { username } = session
    void configureBackgroundService(
      session.backgroundSocketUrl(),
      session.backgroundApiAuth(),
      username,
      muted,
      labels,
    )
  }

  setConversations(session: Session, muted: string[], labels: Record<string, string>) {
    this.#conversations = { account: accountKeyOf(session), muted, labels }
    this.connect(session)
  }
}

export const backgroundSetup = new BackgroundSetup()
