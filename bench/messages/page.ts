/*
 * Puts a `user` on the window through which a script outside the page signs in, writes and signs
 * out. Each sign-in connects first and then makes a new writer, so `user.writer` is there only
 * after the first one has succeeded.
 */
import { messagingFor } from '#im/data/Messaging.ts'
import { followRelay } from '#im/data/news/followRelay.ts'
import { TestWriter } from '#im/data/send/testWriter.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import { MultiNodeController } from '#relay/multiNodeController.ts'
import { signOutNotes } from '#shell/session/forgetAccount.ts'
import { logout } from '#shell/session/logout.ts'

const ctl = new MultiNodeController()

const user = {
  writer: undefined as TestWriter | undefined,

  async signIn(username: string, password: string, convs: readonly string[]) {
    await signOutNotes.forgotten()
    const url = relayNodes[0]!.ws
    const { error, token } = await ctl.login(url, username, password, false)
    // Without a token nothing is connected, and `writer` stays what it was.
    if (!token) throw new Error(error)
    await ctl.connect(url, token, username, password, 'm-bench')
    const messaging = messagingFor(ctl)
    followRelay(messaging)
    user.writer = new TestWriter(messaging, convs)
  },

  signOut: () => logout(ctl),
}

export type User = typeof user
Object.assign(window, { user })
