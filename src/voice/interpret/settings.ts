import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

/** Who sits where: the languages at the top and bottom, and the voice of what is translated into each. */
export interface InterpreterSettings {
  left: string
  right: string
  /** Empty when the service chooses it. */
  leftVoice: string
  rightVoice: string
}

const keyOf = (scope: string) => `interpreter/${scope}`

export function readSettings(store: KeyValueStore, scope: string): InterpreterSettings | undefined {
  const kept = parseJson(store.get(keyOf(scope)) ?? '')
  const { left, right, leftVoice, rightVoice } = isRecord(kept) ? kept : {}
  const isWhole = [left, right, leftVoice, rightVoice].every((field) => typeof field === 'string')
  return isWhole ? ({ left, right, leftVoice, rightVoice } as InterpreterSettings) : undefined
}

export const keepSettings = (store: KeyValueStore, scope: string, settings: InterpreterSettings) =>
  store.set(keyOf(scope), JSON.stringify(settings))

/** The voices that have a name, in Chinese. */
export const voiceNames: Readonly<Record<string, string>> = {
  zh_female_vv_uranus_bigtts: 'Vivi',
  zh_male_jingqiangkanye_emo_mars_bigtts: '京腔侃爷',
}

/** Those voices speak two languages. */
export const voicesFor = (language: string, voices: readonly string[]) =>
  language === 'zh' || language === 'en' ? voices.filter((voice) => Object.hasOwn(voiceNames, voice)) : []
