import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { askRelay } from '#relay/http/askRelay.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { mimeForSave } from '#shared/files/mediaTypes.ts'
import { contactCardText } from '#shared/im/contactCards.ts'
import type { ImFileBody } from '#shared/im/fileBodies.ts'
import type { ContentFiles } from '../content/ContentFiles.ts'
import type { Forwarding } from '../ledger/Forwarding.ts'
import {
  type AiAddress,
  forwardDestination,
  lastingNameOf,
  type RecipientTarget,
} from '../picker/recipients.ts'

/** Messages of a chat, one by one or as one record. */
type ImForwardSelection = {
  conv: string
  seqs: readonly number[]
  /** What people get of those whose copy would tell them the folders of a computer. */
  forPeople?: ReadonlyMap<number, string>
  /** Files that may tell people where they were taken: nobody has looked when they came to the relay. */
  files?: ReadonlyMap<number, Pick<ImFileBody, 'fileId' | 'name'>>
} & ({ kind: 'messages' } | { kind: 'record'; title: string })

/** Somebody's contact card. */
interface ContactCardShare {
  kind: 'contact'
  username: string
}

/** What goes to each target. */
export type ForwardSource = ContactCardShare | ImForwardSelection

interface Run {
  ctl: { httpAuth(): HttpAuth | null }
  forwarding: Pick<Forwarding, 'agreeToAi' | 'checkWanted' | 'missed' | 'reached' | 'send'>
  files: Pick<ContentFiles, 'forPeople'>
  source: ForwardSource
  /** Whether an AI is still there. */
  isListed: (target: RecipientTarget) => boolean
  onBusy: (text: string) => void
}

interface ForwardOutcome {
  /** Keys of the targets that got it. */
  done: readonly string[]
  failed: number
  /** Why, each reason once, and who has got a part of it. */
  reasons: readonly string[]
}

interface Sending extends Run {
  /** Copies for people, of the files that would tell them where they were taken. */
  cleanFiles: () => Promise<ReadonlyMap<number, string>>
}

/** Whether it is neither an AI nor another device of the user. */
export const isSomebodyElse = ({ ai, kind }: RecipientTarget) => !ai && kind !== 'self'

/** One target after the other; those after a failed one get it all the same. */
export async function forwardToTargets(
  run: Run,
  targets: readonly RecipientTarget[],
  note: string,
): Promise<ForwardOutcome> {
  const done: string[] = []
  const reasons = new Set<string>()
  let cleaning: ReturnType<typeof cleanFilesOf> | undefined
  const cleanFiles = () => {
    cleaning ??= cleanFilesOf(run)
    return cleaning
  }
  for (const target of targets) {
    run.onBusy(`${tr('正在转给')} ${target.name}…`)
    try {
      await forwardTo({ ...run, cleanFiles }, target, note)
      run.forwarding.reached(target.name)
      done.push(target.key)
    } catch (error) {
      // Whoever wants no AI is told so by those who asked.
      if (!isAiConsentDeclined(error)) reasons.add(errorMessage(error))
      for (const part of run.forwarding.missed(target.name)) reasons.add(part)
    }
  }
  return { done, failed: targets.length - done.length, reasons: [...reasons] }
}

async function forwardTo(run: Sending, target: RecipientTarget, note: string) {
  const { forwarding, source } = run
  forwarding.checkWanted()
  const privateChat = target.ai && (await openPrivateChat(run, target, target.ai))
  const destination = privateChat ? { conv: privateChat } : forwardDestination(target)
  const whom = privateChat ?? lastingNameOf(target)
  const about = source.kind === 'contact' ? [source.username] : [source.conv, seqsOf(source)]
  await sendSource(run, isSomebodyElse(target) ? source : copied(source), destination, whom)
  if (!note) return
  await forwarding.send({
    ...noteFor(target, note, destination),
    key: [whom, ...about, 'note', note],
    isNote: true,
  })
}

const copied = (source: ForwardSource): ForwardSource =>
  source.kind === 'contact' ? source : { ...source, forPeople: undefined, files: undefined }

const seqsOf = ({ kind, seqs }: ImForwardSelection) =>
  kind === 'messages' && seqs.length === 1 ? seqs[0] : seqs

async function cleanFilesOf({ files: store, source }: Run) {
  const clean = new Map<number, string>()
  if (source.kind === 'contact') return clean
  const isFilm = ([, { name }]: [number, { name: string }]) => mimeForSave(name).startsWith('video/')
  const files = [...(source.files ?? [])]
  // Films may need an answer, and photos take their time.
  for (const [seq, { fileId, name }] of [...files.filter(isFilm), ...files.filter((file) => !isFilm(file))]) {
    const id = await store.forPeople(fileId, name)
    if (id !== fileId) clean.set(seq, id)
  }
  return clean
}

async function sendSource(
  { cleanFiles: clean, forwarding }: Sending,
  source: ForwardSource,
  destination: { conv: string } | { to: string },
  whom: string,
) {
  if (source.kind === 'contact') {
    const text = contactCardText(source.username)
    const body = { ...destination, body: text }
    return forwarding.send({ path: '/app/im/send', body, key: [whom, text, 'contact'] })
  }
  const { conv: fromConv, files, forPeople = new Map(), seqs } = source
  const cleanFiles = files ? await clean() : new Map<number, string>()
  if (source.kind === 'record') {
    if (forPeople.size > 0) throw new Error(tr('合并转发会让对方看到电脑上的文件夹，请改用逐条转发'))
    if (cleanFiles.size > 0) throw new Error(tr('合并转发会让对方看到照片的拍摄地点，请改用逐条转发'))
    const body = { ...destination, fromConv, seqs, title: source.title }
    return forwarding.send({ path: '/app/im/forward-merge', body, key: [whom, fromConv, seqs, 'merge'] })
  }
  for (const seq of seqs) {
    const [text, fileId] = [forPeople.get(seq), cleanFiles.get(seq)]
    const own = fileId === undefined ? text !== undefined && { body: text } : { type: 'file', fileId }
    const path = own ? '/app/im/send' : '/app/im/forward'
    const body = { ...destination, ...(own || { fromConv, seq }) }
    await forwarding.send({ path, body, key: [whom, fromConv, seq, 'single'] })
  }
}

const noteFor = ({ ai }: RecipientTarget, note: string, destination: object) =>
  ai
    ? { path: privateSendPath(ai), body: { ...ai, text: note } }
    : { path: '/app/im/send', body: { ...destination, body: note } }

export const privateSendPath = (ai: AiAddress) =>
  'host' in ai ? '/app/im/assistant-private/send' : '/app/im/colleague-private/send'

/** AIs are reached in their private chats with the user, which the relay opens when it is asked for them. */
async function openPrivateChat({ ctl, forwarding, isListed }: Run, target: RecipientTarget, ai: AiAddress) {
  const isHost = 'host' in ai
  if (!isListed(target)) throw new Error(tr(isHost ? '助理不可用' : '同事不存在'))
  await forwarding.agreeToAi()
  const path = isHost
    ? `assistant-private/messages?host=${encodeURIComponent(ai.host)}`
    : `colleague-private/messages?colleagueId=${encodeURIComponent(ai.colleagueId)}`
  const { error, ok } = await askRelay(ctl, 'GET', `/app/im/${path}&after=0&open=1`)
  forwarding.checkWanted()
  const conv = ok?.conv
  if (typeof conv === 'string' && conv.startsWith(isHost ? 'a:' : 'p:')) return conv
  throw new Error(error || tr('转发失败'))
}

/** How it went, in one line. */
export function outcomeText({ done, failed, reasons }: ForwardOutcome): string {
  const count = `${tr('已转发给')} ${done.length} `
  const counts = failed > 0 ? `${count}${tr('个,')}${failed} ${tr('个失败')}` : count + tr('个')
  // English has no words for some of the parts.
  const line = counts.replace(/ +(?=[ ,]|$)/g, '')
  return [line, ...reasons].join('；')
}
