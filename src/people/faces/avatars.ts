import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { faces } from './FaceCache.ts'
import { sendFace } from './faceRequests.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/** Shows a picture that was just sent everywhere at once; null takes it away. */
const replaceAvatar = (name: string, picture: Blob | null) => faces.replace(name, picture)

/** Which state of their pictures the phone has; empty where it has none. */
export const avatarEtagsOf = (names: readonly string[]) => faces.etagsOf(names)

/** Sends the user's own picture; the answer is what went wrong. */
export async function uploadMyAvatar(ctl: Ctl, picture: Blob): Promise<string | undefined> {
  const me = accountKeyOf(ctl)
  const error = await sendFace(ctl, '/app/im/avatar', picture)
  if (error === undefined) await replaceAvatar(me, picture)
  return error
}

export async function uploadBotAvatar(ctl: Ctl, botId: string, botName: string, picture: Blob) {
  const error = await sendFace(ctl, `/app/im/bots/${encodeURIComponent(botId)}/avatar`, picture)
  if (error === undefined) await replaceAvatar(botName, picture)
  return error
}
