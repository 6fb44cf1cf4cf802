import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Confirm } from '#ui/layers/useConfirm.ts'
import { logout } from './logout.ts'

/** Signs out at the user's wish. Messages that haven't left the phone are lost with it, so it asks first. */
export async function askToSignOut(ctl: MultiNodeController, confirm: Confirm) {
  const isStillSignedIn = sameSignIn(ctl)
  const { queue } = messagingFor(ctl).outbox
  // A database that never opens keeps nobody signed in.
  await inTime(systemClock, 2000, queue.ready, false)
  const { length } = queue.items()
  const isWanted =
    length === 0 ||
    (await confirm({
      title: tr('退出登录'),
      message: fillPlaceholders(tr('还有 {n} 条消息没有发出，退出登录后会丢失。'), { n: length }),
      confirmText: tr('仍要退出'),
      danger: true,
    }))
  if (isWanted && isStillSignedIn()) logout(ctl)
}
