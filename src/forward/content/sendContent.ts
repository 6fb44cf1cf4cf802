/*
 * Turns a payload into messages and sends them to each target in turn. The shared part, the text
 * and the ids of uploaded files, is prepared once before anybody gets something; sendToAi and
 * sendToPerson then shape it for their kind of target. An AI gets files on the computer as files,
 * a person only their names. Everything goes out through forwarding.send with a key that stays the
 * same between tries, so that a new try doesn't repeat what has arrived.
 */
import { tr } from '#i18n/locale.ts'
import { replyForPeople } from '#markdown/replyForPeople.ts'
import { longTextThreshold } from '#shared/im/longText.ts'
import { mediaKindLabel } from '#shared/im/previews.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import { imRefOf } from '#shared/transcript/attachments/attachments.ts'
import { missingAttachmentLines } from '#shared/transcript/attachments/missingAttachments.ts'
import { readableMessageText } from '#shared/transcript/readableText.ts'
import { isSomebodyElse, privateSendPath } from '../chat/forwardToTargets.ts'
import type { Forwarding } from '../ledger/Forwarding.ts'
import {
  type AiAddress,
  forwardDestination,
  lastingNameOf,
  type RecipientTarget,
} from '../picker/recipients.ts'
import type { ContentFiles } from './ContentFiles.ts'
import type { ForwardPayload } from './payload.ts'

interface Run {
  forwarding: Pick<Forwarding, 'agreeToAi' | 'checkWanted' | 'reached' | 'send'>
  files: Pick<ContentFiles, 'attached' | 'forPeople' | 'fromComputer' | 'ofText'>
  host: string | undefined
  payload: ForwardPayload
  /** Whether an AI is still there. */
  isListed: (target: RecipientTarget) => boolean
  onBusy: (text: string) => void
  /** Somebody has got all of it. */
  onReached: (target: RecipientTarget) => void
}

interface Content {
  text: string
  /** Of files that the relay has. */
  fileIds: readonly string[]
  /** Paths on the computer. */
  paths: readonly string[]
}

/** An upload has failed, so nobody has got anything. */
export class UploadError extends Error {}

/** One target after the other, up to the first that fails. The answer is how many files could only be named. */
export async function sendContent(
  run: Run,
  targets: readonly RecipientTarget[],
  note: string,
): Promise<number> {
  // One person among the targets is enough for all of them, AIs included, to get the ids that
  // forPeople gives. With only AIs and the user's own devices the files stay as they are.
  const content = await prepare(run, targets.some(isSomebodyElse))
  for (const target of targets) {
    run.onBusy(`${tr('正在转给')} ${target.name}…`)
    // Throws once the run isn't wanted any more, so no further target is begun.
    run.forwarding.checkWanted()
    if (target.ai) await sendToAi(run, target, target.ai, content, note)
    else await sendToPerson(run, target, content, note)
    run.forwarding.reached(target.name)
    run.onReached(target)
  }
  // The user's own device counts here as well, since it is served like a person. Two paths sent to
  // a person and an AI give 2; sent to an AI alone they give 0.
  return targets.some(({ ai }) => !ai) ? content.paths.length : 0
}

async function prepare({ files, onBusy, payload }: Run, isForPeople: boolean): Promise<Content> {
  const { plain, text } = payload
  const content = plain ? { text: text.trim(), files: [], quote: undefined } : readableMessageText(text)
  const upload = async () => {
    const ids = [...(await files.attached(onBusy, isForPeople))]
    // References that aren't in the relay's store are skipped here and end up in paths below.
    for (const { fileId, name } of content.files.flatMap((ref) => imRefOf(ref) ?? []))
      ids.push(isForPeople ? await files.forPeople(fileId, name) : fileId)
    return ids
  }
  // The class tells the sheet that no target has been served yet; only the message of the first
  // error is kept.
  const fileIds = await upload().catch((error: Error) => {
    throw new UploadError(error.message)
  })
  // The quote stands in only where there is neither text nor a file, so that a message made of
  // nothing but a quote isn't empty.
  return {
    text: content.text || (content.files.length === 0 && content.quote?.text) || '',
    fileIds,
    paths: content.files.filter((ref) => !imRefOf(ref)),
  }
}

async function sendToAi(run: Run, target: RecipientTarget, ai: AiAddress, content: Content, note: string) {
  const { files, forwarding, host, isListed, payload } = run
  if (!isListed(target)) throw new Error(tr('host' in ai ? '助理不可用' : '同事不存在'))
  await forwarding.agreeToAi()
  // A copy, because content is shared by all targets and the ids added below are for AIs only.
  const ids = [...content.fileIds]
  // ContentFiles keeps the id of each path, so a second AI costs no second upload.
  for (const path of content.paths) ids.push(await files.fromComputer(path))
  // An upload can take minutes, in which the user may have cancelled or signed in anew.
  forwarding.checkWanted()
  const path = privateSendPath(ai)
  const key = [host, payload.origin, payload.text, target.key]
  const { text } = content
  const body = { ...ai, forwarded: true, ...(text && { text }), ...(ids.length > 0 && { files: ids }) }
  await forwarding.send({ path, body, key: [...key, 'forward'] })
  if (note)
    await forwarding.send({ path, body: { ...ai, text: note }, key: [...key, 'note', note], isNote: true })
}

async function sendToPerson(run: Run, target: RecipientTarget, content: Content, note: string) {
  const { files, forwarding, host, payload } = run
  const { fileIds, paths } = content
  // Links to files on the computer lose their target: [六月](/home/demo/六月.pdf) becomes 六月. Plain
  // text goes out untouched.
  const text = payload.plain ? content.text : replyForPeople(content.text)
  const named = missingAttachmentLines(text, paths, (kind) => mediaKindLabel(kind, tr))
  // Counts code points, so an emoji outside the basic plane is one and not two.
  const isLong = countCodePoints(text) > longTextThreshold
  const words = isLong ? { type: 'file', fileId: await files.ofText(text) } : { body: text }
  forwarding.checkWanted()
  // The order matters twice: people read the parts in it, and the position is the last piece of
  // each key below. Empty parts are left out, not sent blank.
  const messages = [
    ...(text ? [words] : []),
    ...fileIds.map((fileId) => ({ type: 'file', fileId })),
    ...(named ? [{ body: named }] : []),
  ]
  const [path, destination] = ['/app/im/send', forwardDestination(target)]
  const key = [host, payload.origin, lastingNameOf(target)]
  for (const [at, message] of messages.entries())
    await forwarding.send({ path, body: { ...destination, ...message }, key: [...key, 'human', at] })
  // The user may word it anew before another try.
  if (note)
    await forwarding.send({
      path,
      body: { ...destination, body: note },
      key: [...key, 'note', note],
      isNote: true,
    })
}
