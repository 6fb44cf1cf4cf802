import { fillPlaceholders } from '#i18n/locale.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import type { Translate } from '#shared/text/translate.ts'
import { usualHopLimit } from '#shared/transcript/envelopes/envelopes.ts'

/** A message that the assistant has sent to a colleague, as the computer tells it beside the call's result. */
interface PeerSentDetails {
  toName: string
  toTitle?: string
  text: string
  /** How many they have written to and fro without the user, and how many they may. */
  hop: number
  hopMax: number
  files: readonly PeerFile[]
  delivery: string
  /** It went too far: the colleague reads it later. */
  heldForOwner: boolean
}

interface PeerFile {
  path: string
  name: string
  sent: boolean
  reason?: string
}

function readFile(value: unknown): PeerFile | undefined {
  if (!isRecord(value)) return undefined
  const path = filledText(value.path) ?? ''
  const name = filledText(value.name) ?? path
  return name ? { path, name, sent: value.sent === true, reason: filledText(value.reason) } : undefined
}

export const readPeerSent = (details: Readonly<Record<string, unknown>>): PeerSentDetails => ({
  toName: filledText(details.toName) ?? '',
  toTitle: filledText(details.toTitle),
  text: filledText(details.text) ?? '',
  hop: finiteNumber(details.hop) ?? 0,
  hopMax: finiteNumber(details.hopMax) ?? usualHopLimit,
  files: readRows(details.files, readFile),
  delivery: filledText(details.delivery) ?? '',
  heldForOwner: details.heldForOwner === true,
})

const unsentReasons: Readonly<Record<string, string>> = {
  'too-large': '未发送：超过 1GB',
  unreadable: '未发送：读不到这个文件',
  'not-a-file': '未发送：不是普通文件',
  empty: '未发送：空文件',
  'over-count': '未发送：超过数量上限',
  'upload-failed': '未发送：上传失败',
  'copy-failed': '未发送：复制失败',
}

/** Why a file stayed behind; to be translated. */
export const unsentReason = ({ reason = '' }: PeerFile) =>
  Object.hasOwn(unsentReasons, reason) ? unsentReasons[reason]! : unsentReasons.unreadable!

const waits: Readonly<Record<string, string>> = {
  'queued-busy': '对方这一轮结束后读',
  'queued-app-closed': '那台电脑打开 Pemberlo 后读',
  'queued-held': '对方被停止了，等你继续后读',
}

interface PeerStatus {
  text: string
  tone: 'ok' | 'wait' | 'warn'
}

/** Whether the colleague has it, in the user's language. */
export function peerSentStatus(details: PeerSentDetails, tr: Translate): PeerStatus {
  const { delivery, files, heldForOwner, hopMax: max, toName: name } = details
  if (heldForOwner || delivery === 'queued-for-owner') {
    const text = tr(
      '超过 {max} 条上限，没有叫醒 {name}：你下次和 TA 说话，或下一条没超限的消息叫醒 TA 时，一起看到',
    )
    return { text: fillPlaceholders(text, { max, name }), tone: 'warn' }
  }
  if (delivery === 'started') return { text: tr('已送达'), tone: 'ok' }
  if (delivery === 'unconfirmed') return { text: tr('还没确认送达，会自动重发（最多 3 天）'), tone: 'warn' }
  if (delivery === 'receiving') {
    const hasFiles = files.some(({ sent }) => sent)
    return { text: tr(hasFiles ? '对方电脑正在接收附件' : '排在你前一条后面，按顺序送达'), tone: 'wait' }
  }
  return { text: tr(Object.hasOwn(waits, delivery) ? waits[delivery]! : '排队中'), tone: 'wait' }
}
