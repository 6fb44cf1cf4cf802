/*
 * Offers the speed and the voice for reading aloud. Both sheets read the present setting from the
 * controller and write the choice back with setTts. The speeds are a fixed list, while the voices
 * come from a store that is loaded when the sheet opens and can be searched.
 */
import { useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { defaultTtsPlaybackRate, ttsPlaybackRates } from '#shared/voice/readAloud.ts'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { OptionSheet, Options } from './OptionSheet.tsx'
import styles from './ReadingSheets.module.css'
import { findVoices, speechVoicesFor } from './SpeechVoices.ts'

/** The speed of reading aloud in words, as it stands in lists. */
export const readingSpeedLabel = (rate: number) =>
  rate === defaultTtsPlaybackRate ? '正常（默认）' : `${rate}×`

/**
 * The props of both sheets; PreferencesPage passes the same pair to every sheet it opens.
 */
interface Props {
  ctl: MultiNodeController
  close: Close
}

export function ReadingSpeedSheet({ ctl, close }: Props) {
  const tr = useTr()
  const rate = useController(ctl, ({ ttsPlaybackRate }) => ttsPlaybackRate)
  return (
    <OptionSheet
      title={tr('朗读速度')}
      options={ttsPlaybackRates.map((id) => ({ id, label: tr(readingSpeedLabel(id)) }))}
      current={rate}
      onChoose={(ttsPlaybackRate) => ctl.setTts({ ttsPlaybackRate })}
      close={close}
    />
  )
}

export function ReadingVoiceSheet({ ctl, close }: Props) {
  const tr = useTr()
  const current = useController(ctl, ({ ttsVoice }) => ttsVoice)
  const store = useController(ctl, speechVoicesFor)
  const { voices } = useStore(store)
  const { inputProps, applied } = useSearchBox()
  // The braceless arrow needs void, since React would take a returned promise for a cleanup
  // function.
  useEffect(() => void store.load(), [store])
  // An empty list means that the voices couldn't be had, and load asks again in that case.
  // Undefined means that the first answer is still due, so no retry is wanted yet.
  useRetries(voices?.length === 0, store.load)

  // Only the voices are filtered. The default option is added afterwards, so it stays in reach
  // whatever was typed.
  const found = findVoices(voices ?? [], applied)
  // Shown just when no voice is left: still loading, none to be had, or none that matches the
  // search.
  const note = voices ? (voices.length ? '没有匹配项' : '音色目录拉取失败,稍后再试') : '加载中…'
  return (
    <Sheet title={tr('朗读音色')} close={close}>
      <SearchField {...inputProps} placeholder={tr('搜索…')} />
      <Options
        options={[
          { id: undefined, label: tr('默认（推荐音色）') },
          ...found.map(({ id, name, recommended }) => ({
            id,
            label: recommended ? `${name} (${tr('推荐')})` : name,
          })),
        ]}
        current={current}
        onChoose={(ttsVoice) => {
          // The default option passes undefined here, which is how a chosen voice is given up
          // again.
          ctl.setTts({ ttsVoice })
          close()
        }}
      />
      {found.length === 0 && (
        <p className={styles.note} role="status">
          {tr(note)}
        </p>
      )}
    </Sheet>
  )
}
