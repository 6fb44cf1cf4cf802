import { inTime, systemClock } from '#platform/clock.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { faces, isSamePicture } from './FaceCache.ts'
import { askForFace, type FaceAnswer, sendFace } from './faceRequests.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/** Shows a picture that was just sent everywhere at once; null takes it away. */
const replaceAvatar = (name: string, picture: Blob | null) => faces.replace(name, picture)

/** Which state of their pictures the phone has; empty where it has none. */
export const avatarEtagsOf = (names: readonly string[]) => faces.etagsOf(names)

/** Sends the user's own picture; the answer is what went wrong. */
export const uploadMyAvatar = (ctl: Ctl, picture: Blob) =>
  upload(ctl, '/app/im/avatar', accountKeyOf(ctl), picture)

export const uploadBotAvatar = (ctl: Ctl, botId: string, botName: string, picture: Blob) =>
  upload(ctl, `/app/im/bots/${encodeURIComponent(botId)}/avatar`, botName, picture)

async function upload(ctl: Ctl, path: string, name: string, picture: Blob): Promise<string | undefined> {
  const error = await sendFace(ctl, path, picture)
  // It may have arrived although the answer got lost.
  if (error !== undefined && !(await isFaceOf(ctl, name, picture))) return error
  await replaceAvatar(name, picture)
  return undefined
}

async function isFaceOf(ctl: Ctl, name: string, picture: Blob) {
  const unanswered: FaceAnswer = { state: 'unreachable' }
  const answer = await inTime(systemClock, outcomeWithinMs, askForFace(ctl, name), unanswered)
  return answer.state === 'fresh' && isSamePicture(picture, answer.picture)
}
