import { fillPlaceholders, tr } from '#i18n/locale.ts'
import { messagingFor } from '#im/data/Messaging.ts'
import { inTime, systemClock } from '#platform/clock.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Confirm } from '#ui/layers/useConfirm.ts'
import { logout } from './logout.ts'

/**
 * Signs out at the user's wish. What hasn't left the phone is lost with it, so it asks first. What else is under way
 * asks by itself in `mayEnd`, and may end with the answer.
 */
export async function askToSignOut(
  ctl: MultiNodeController,
  confirm: Confirm,
  mayEnd: () => Promise<boolean> = async () => true,
) {
  const isStillSignedIn = sameSignIn(ctl)
  const { queue } = messagingFor(ctl).outbox
  // A database that never opens keeps nobody signed in.
  await inTime(systemClock, 2000, queue.ready, false)
  // It is here already if anything is on its way to the drive.
  const drive = import('#drive/uploads/DriveUploads.ts').catch(() => undefined)
  const fetched = await inTime(systemClock, 2000, drive, undefined)
  const uploads =
    fetched
      ?.driveUploadsFor(ctl)
      .snapshot()
      .uploads.filter(({ isGone }) => !isGone) ?? []
  const losses = [
    { n: queue.items().length, text: tr('还有 {n} 条消息没有发出，退出登录后会丢失。') },
    { n: uploads.length, text: tr('还有 {n} 个文件没有上传完，退出登录后会中断。') },
  ].filter(({ n }) => n > 0)
  const isWanted =
    losses.length === 0 ||
    (await confirm({
      title: tr('退出登录'),
      message: losses.map(({ n, text }) => fillPlaceholders(text, { n })).join('\n'),
      confirmText: tr('仍要退出'),
      danger: true,
    }))
  if (isWanted && (await mayEnd()) && isStillSignedIn()) logout(ctl)
}
