import { tr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import { errorMessage } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import type { World } from '#shared/hosts/sessionIds.ts'
import { isRecord } from '#shared/records.ts'
import { showToast } from '#ui/layers/toast.ts'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { isShareCancelled, shareWithSystemSheet } from '#ui/texts/share.ts'

const createMs = 30_000
const noteMs = 2600

/** Hands on a link to a coding session, and says how that went. */
export async function shareSession(ctl: ComputerController, sessionId: string, host: string) {
  const copied = () => showToast(tr('链接已复制到剪贴板'), noteMs)
  try {
    await shareConversationLink(ctl, { sessionId, world: 'code' }, host, copied)
  } catch (error) {
    showToast(tr('分享失败：') + tr(errorMessage(error)), noteMs)
  }
}

/** Hands on a link to one conversation. `copied` is called when it went to the clipboard; a failure is the caller's. */
export async function shareConversationLink(
  ctl: ComputerController,
  place: { sessionId: string; world: World },
  host: string,
  copied: () => void,
) {
  const title = tr('分享的对话')
  const createLink = async () => {
    const reply = await computerOf(ctl, host).command('share.create', place, createMs)
    if (!isRecord(reply) || typeof reply.url !== 'string') throw new Error(tr('无法完成分享，请稍后重试'))
    return reply.url
  }
  if (isNativeApp) {
    const share = shareWithSystemSheet(async () => ({ title, url: await createLink(), dialogTitle: title }))
    return share.catch((error) => {
      if (!isShareCancelled(error)) throw error
    })
  }
  const url = await createLink()
  if (await sharedInBrowser({ title, url })) return
  // Whoever can't copy it either can at least read it.
  if (!(await copyToClipboard(url))) throw new Error(url)
  copied()
}

/** False when the browser has no way to share, or refuses. */
async function sharedInBrowser(payload: ShareData) {
  try {
    await navigator.share(payload)
    return true
  } catch (error) {
    return isShareCancelled(error)
  }
}
