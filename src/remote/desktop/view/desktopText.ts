import type { Translate } from '#shared/text/translate.ts'
import { useRemoteTr } from '../../remoteTr.ts'

/** For what a session says of itself; a count stands in one of its texts. */
function translateRemoteDesktopText(tr: Translate, text: string) {
  const [, start, end] = /^(连接中断，正在重连 \()(\d\/2\)…)$/.exec(text) ?? []
  return start ? tr(start) + end : tr(text)
}

export function useDesktopText() {
  const tr = useRemoteTr()
  return (text: string) => translateRemoteDesktopText(tr, text)
}
