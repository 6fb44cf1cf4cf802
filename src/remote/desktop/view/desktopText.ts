import { clipCodePoints } from '#shared/text/codePoints.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { DesktopText } from '../protocol/remoteDesktop.ts'

/** A friend's computer could say anything, and at any length. */
const longestSaying = { own: 2000, friends: 100 }

/** A computer as the app calls it. */
export interface NamedComputer {
  name: string
  isFriends: boolean
}

/** What a session says of itself. What the computer says is told as its own words, never as the app's. */
export function translateRemoteDesktopText(tr: Translate, text: DesktopText, computer: NamedComputer) {
  if (typeof text !== 'string') {
    const longest = longestSaying[computer.isFriends ? 'friends' : 'own']
    const said = clipCodePoints(oneLine(withoutDirectionMarks(text.said)), longest)
    return fillPlaceholders(tr('{name}：{text}'), { name: computer.name, text: tr(said) })
  }
  const [, start, end] = /^(连接中断，正在重连 \()(\d\/2\)…)$/.exec(text) ?? []
  return start ? tr(start) + end : tr(text)
}

export function useDesktopText(computer: NamedComputer) {
  const tr = useRemoteTr()
  return (text: DesktopText) => translateRemoteDesktopText(tr, text, computer)
}
