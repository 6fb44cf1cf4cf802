import { configureBackgroundService } from '#platform/plugins/backgroundService.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { NoticeSetup } from './MessagingCounts.ts'

type Session = Pick<MultiNodeController, 'account' | 'backgroundApiAuth' | 'backgroundSocketUrl' | 'username'>

const unknown: NoticeSetup = { muted: [], labels: {}, names: {} }

/**
 * What the phone's background service needs to know: where to connect, which the session tells, and which
 * conversations are muted and how everything is called, which the messaging tells as soon as it knows.
 */
export class BackgroundSetup {
  #notices = { account: '', ...unknown }

  connect(session: Session) {
    const isOwn = this.#notices.account === accountKeyOf(session)
    const { muted, labels, names } = isOwn ? this.#notices : unknown
    const { username } = session
    void configureBackgroundService(
      session.backgroundSocketUrl(),
      session.backgroundApiAuth(),
      username,
      [...muted],
      labels,
      names,
    )
  }

  setNotices(session: Session, setup: NoticeSetup) {
    this.#notices = { account: accountKeyOf(session), ...setup }
    this.connect(session)
  }
}

export const backgroundSetup = new BackgroundSetup()
