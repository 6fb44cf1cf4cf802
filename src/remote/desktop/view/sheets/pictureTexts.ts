/*
 * The words for quality, route, picture size and frame rate that the sheets share. The tables hold
 * untranslated texts, which their users pass through tr; the two functions translate by
 * themselves.
 */
import type { Translate } from '#shared/text/translate.ts'
import type { Size } from '../../layout/scene.ts'
import type { RemoteDesktopQuality } from '../../protocol/remoteDesktop.ts'
import type { RemoteRoute } from '../../protocol/statistics.ts'

/** To be translated. */
export const qualityTexts: Record<RemoteDesktopQuality, { label: string; note: string }> = {
  auto: { label: '自动', note: '根据网络自动调整，推荐使用' },
  standard: { label: '标清', note: '降低流量占用，适合较慢的网络' },
  high: { label: '高清', note: '画面更清晰，兼顾流畅度' },
  original: { label: '原画', note: '按屏幕原始分辨率传输，需要更快的网络' },
}

/** To be translated. */
export const routeTexts: Record<RemoteRoute, string> = {
  relay: '中转',
  direct: '设备直连',
  unknown: '连接检测中',
}

/**
 * A size of 1280 by 800 gives "当前画面 · 1280 × 800"; without one it says that the picture is
 * awaited.
 */
export const pictureSizeText = (tr: Translate, size: Size | undefined) =>
  `${tr('当前画面')} · ${size ? `${size.width} × ${size.height}` : tr('等待画面')}`

/**
 * Only undefined becomes a dash; a rate of 0 is told as "0 fps".
 */
export const receivedText = (tr: Translate, frameRate: number | undefined) =>
  `${tr('实际接收')} · ${frameRate === undefined ? '—' : `${frameRate} fps`}`
