import { clipCodePoints } from '#shared/text/codePoints.ts'
import { withoutDirectionMarks } from '#shared/text/directionMarks.ts'
import { fillPlaceholders, type Translate } from '#shared/text/translate.ts'
import { oneLine } from '#shared/text/whitespace.ts'
import { useRemoteTr } from '../../remoteTr.ts'
import type { DesktopText } from '../protocol/remoteDesktop.ts'

const longestSaying = 100

/** What a session says of itself. What the computer says is told as its own words, never as the app's. */
export function translateRemoteDesktopText(tr: Translate, text: DesktopText, computer: string) {
  if (typeof text !== 'string') {
    const said = clipCodePoints(oneLine(withoutDirectionMarks(text.said)), longestSaying)
    return fillPlaceholders(tr('{name}：{text}'), { name: computer, text: tr(said) })
  }
  const [, start, end] = /^(连接中断，正在重连 \()(\d\/2\)…)$/.exec(text) ?? []
  return start ? tr(start) + end : tr(text)
}

export function useDesktopText(computer: string) {
  const tr = useRemoteTr()
  return (text: DesktopText) => translateRemoteDesktopText(tr, text, computer)
}
