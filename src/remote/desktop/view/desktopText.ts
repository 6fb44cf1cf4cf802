import { useRemoteTr } from '../../remoteTr.ts'

/** Translates what a session says of itself. */
export function useDesktopText() {
  const tr = useRemoteTr()
  return (text: string) => {
    const [, start, end] = /^(连接中断，正在重连 \()(\d\/2\)…)$/.exec(text) ?? []
    return start ? tr(start) + end : tr(text)
  }
}
