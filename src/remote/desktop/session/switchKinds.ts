/*
 * Ties each thing that can be changed about the picture to the type of its value and to the
 * command, snapshot fields and texts that go with it. Code that handles a change can thus be
 * written once and be given the kind.
 */
import type { RemoteDesktopFrameRate, RemoteDesktopQuality } from '../protocol/remoteDesktop.ts'

/** What of the picture can be changed while it is seen, and to what. */
export interface SwitchValues {
  display: string
  quality: RemoteDesktopQuality
  frameRate: RemoteDesktopFrameRate
}

export type SwitchKind = keyof SwitchValues

/**
 * Kept literal by "as const", so the names in it can index a RemoteDesktopSnapshot with full
 * types. A missing ability yields "unsupported", an answer nobody can rely on "unconfirmed", and a
 * refusal without usable words "failed".
 */
export const switchKinds = {
  display: {
    method: 'remote.desktop.select-display',
    /** Its name in the command and in the snapshot. */
    field: 'displayId',
    switching: 'switchingDisplayId',
    error: 'displayError',
    ability: 'supportsDisplaySwitch',
    unsupported: '被控电脑版本暂不支持无缝切屏，请更新电脑端后重试。',
    unconfirmed: '切屏结果尚未确认，控制已暂停，请重新选择屏幕。',
    failed: '切换屏幕失败，原屏幕仍保持连接。',
  },
  quality: {
    method: 'remote.desktop.set-quality',
    field: 'quality',
    switching: 'switchingQuality',
    error: 'qualityError',
    ability: 'supportsQualitySwitch',
    unsupported: '被控电脑版本暂不支持切换画质，请更新电脑端后重试。',
    unconfirmed: '画质结果尚未确认，控制已暂停，请重新选择画质。',
    failed: '画质切换失败，已保留原画质。',
  },
  frameRate: {
    method: 'remote.desktop.set-frame-rate',
    field: 'frameRate',
    switching: 'switchingFrameRate',
    error: 'frameRateError',
    ability: 'supportsFrameRateSwitch',
    unsupported: '被控电脑版本暂不支持切换帧率，请更新电脑端后重试。',
    unconfirmed: '帧率结果尚未确认，控制已暂停，请重新选择帧率。',
    failed: '帧率切换失败，已保留原帧率。',
  },
} as const
