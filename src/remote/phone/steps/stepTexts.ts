/*
 * Holds the wordings for phone steps, keyed by refusal, action, direction or setting. The
 * describers look up a text here and then translate it, so each Chinese text doubles as the
 * translation key and has to match the dictionary exactly. A refusal brings its tone along, while
 * the maps give text only and leave a missing key to the caller.
 */
import type { PhoneStepRefusal } from '#shared/hosts/phoneSteps.ts'
import type { ResultLine } from './wording.ts'

// All of these are to be translated.

/** Why the computer didn't hand a step to the phone, or didn't take its answer. */
export const phoneHostRefusalTexts: Readonly<Record<PhoneStepRefusal, ResultLine>> = {
  bad_input: { tone: 'fail', text: '没发出 · 指令不完整' },
  needs_look: { tone: 'fail', text: '没发出 · 要先看一眼屏幕' },
  not_located: { tone: 'fail', text: '没点 · 屏幕上没找到要点的东西' },
  unsupported: { tone: 'fail', text: '没发出 · 手机上的 Zorbi 版本太旧' },
  budget: { tone: 'fail', text: '没做 · 连做的时间用完了' },
  cancelled: { tone: 'info', text: '已停止' },
  stale_view: { tone: 'warn', text: '结果作废 · 等回执时界面已经换了' },
  region_unsupported: { tone: 'fail', text: '没截到 · 这台手机不支持局部截图' },
}

/** By what was to be done. Names come from outside, so these are maps. */
export const phoneFailedTexts = new Map([
  ['tap', '没点到'],
  ['type', '没输入进去'],
  ['swipe', '没滑动'],
  ['scroll', '没滚动'],
  ['back', '没返回'],
  ['home', '没回到桌面'],
  ['open_app', '没打开'],
  ['close_app', '没关掉'],
  ['find_text', '没找到'],
  ['wait', '没等到'],
  ['readScreen', '没读到屏幕'],
  ['screenshot', '没截到图'],
  ['read_notifications', '没读到通知'],
  ['clear_notifications', '没清掉通知'],
  ['system_setting', '没改成'],
])

/**
 * Actions missing here, such as 'type', get a general sentence from the caller.
 */
export const phoneNoEffectTexts = new Map([
  ['tap', '点了，界面没反应'],
  ['swipe', '滑了，界面没动'],
  ['back', '按了返回，界面没变'],
  ['home', '按了回桌面，界面没变'],
])

export const phoneSwipeTexts = new Map([
  ['up', '向上滑'],
  ['down', '向下滑'],
  ['left', '向左滑'],
  ['right', '向右滑'],
])

/**
 * The caller fills {target}, so the slot has to survive any rewording.
 */
export const phoneStepwiseScrollTexts = new Map([
  ['up', '在{target}上向上逐格滚'],
  ['down', '在{target}上向下逐格滚'],
  ['left', '在{target}上向左逐格滚'],
  ['right', '在{target}上向右逐格滚'],
])

export const phoneSettingNames = new Map([
  ['wifi', 'Wi-Fi'],
  ['bluetooth', '蓝牙'],
  ['mobile_data', '移动数据'],
  ['airplane', '飞行模式'],
  ['auto_rotate', '自动旋转'],
  ['dnd', '勿扰模式'],
  ['brightness', '亮度'],
])

/**
 * Other values, such as a number for the brightness, are shown as written, clipped to 12.
 */
export const phoneSettingValueNames = new Map([
  ['on', '开'],
  ['off', '关'],
  ['auto', '自动'],
])
