/*
 * Builds the preferences page as two groups of rows, each row showing the present value of its
 * setting. The values come from hooks, so a change made in a sheet shows in the list without being
 * handed back. Most rows open a sheet by its key through one shared overlay state, while the chat
 * and pet rows lead to pages through onOpen. The name of the chosen voice has to be looked up in a
 * list that is loaded on demand.
 */
import { useEffect } from 'react'
import { useEnterSends } from '#composer/sendMode.ts'
import { languageOptions, useLocale, useTr } from '#i18n/locale.ts'
import { PetSettingsRow } from '#pet/settings/PetSettingsRow.tsx'
import { useMobilePet } from '#pet/useMobilePet.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useTheme } from '#ui/theme/themes.ts'
import { themes } from '#ui/theme/themeTable.ts'
import { useStore } from '#ui/useStore.ts'
import { fontScaleIndex, fontScaleStep, useFontScale } from '../fontScale.ts'
import type { MePageProps } from '../pages.ts'
import { MeSectionGroups } from '../sections/MeSectionGroups.tsx'
import { ReadingSpeedSheet, ReadingVoiceSheet, readingSpeedLabel } from './ReadingSheets.tsx'
import { FontSizeSheet, LanguageSheet, ThemeSheet } from './SettingSheets.tsx'
import { speechVoicesFor } from './SpeechVoices.ts'

/**
 * The keys are the names that setting.open accepts, so a new sheet needs an entry here before a
 * row can open it. Each sheet is drawn with the same two props, ctl and close.
 */
const sheets = {
  voice: ReadingVoiceSheet,
  speed: ReadingSpeedSheet,
  language: LanguageSheet,
  'font-size': FontSizeSheet,
  theme: ThemeSheet,
}

/** How the app looks, writes and reads aloud. */
export function PreferencesPage({ ctl, onOpen, onBack }: MePageProps) {
  const tr = useTr()
  // The language row looks this id up in languageOptions and shows no value if none has it.
  const locale = useLocale()
  const [theme] = useTheme()
  // This is the id of a step. The row turns it into an index and then into the step whose label it
  // shows.
  const [fontSize] = useFontScale()
  const enterSends = useEnterSends()
  const voice = useVoiceName(ctl)
  const rate = useController(ctl, ({ ttsPlaybackRate }) => ttsPlaybackRate)
  // Without a pet here, its row is left out of the group altogether.
  const pet = useMobilePet(ctl)
  // One state serves all the sheets, so it holds the key of the one to show.
  const setting = useOver<keyof typeof sheets>()
  return (
    <CardsPage title={tr('偏好设置')} onBack={onBack}>
      <MeSectionGroups
        groups={[
          {
            title: tr('聊天与朗读'),
            entries: [
              {
                key: 'chat',
                icon: 'quote',
                label: tr('聊天设置'),
                value: tr(enterSends ? '回车发送' : '按钮发送'),
                onClick: () => onOpen('chat'),
              },
              {
                key: 'voice',
                icon: 'speaker',
                label: tr('朗读音色'),
                value: voice ?? tr('默认(推荐音色)'),
                onClick: () => setting.open('voice'),
              },
              {
                key: 'speed',
                icon: 'clock',
                label: tr('朗读速度'),
                value: tr(readingSpeedLabel(rate)),
                onClick: () => setting.open('speed'),
              },
            ],
          },
          {
            title: tr('外观与通用'),
            entries: [
              {
                key: 'language',
                icon: 'globe',
                label: tr('语言'),
                value: languageOptions.find(({ id }) => id === locale)?.label,
                onClick: () => setting.open('language'),
              },
              {
                key: 'font-size',
                icon: 'letter',
                label: tr('字体大小'),
                value: tr(fontScaleStep(fontScaleIndex(fontSize)).label),
                onClick: () => setting.open('font-size'),
              },
              {
                key: 'theme',
                icon: 'contrast',
                label: tr('外观'),
                value: tr(themes.find(({ id }) => id === theme)?.label ?? '深色'),
                onClick: () => setting.open('theme'),
              },
              ...(pet
                ? [
                    {
                      key: 'pet',
                      label: tr('桌宠'),
                      content: <PetSettingsRow pet={pet} onOpen={() => onOpen('pet')} />,
                    },
                  ]
                : []),
            ],
          },
        ]}
      />
      <Opened over={setting}>
        {(which, close) => {
          // JSX takes a lower-case tag for an HTML element, so the looked-up component needs a
          // capitalised name.
          const SettingSheet = sheets[which]
          return <SettingSheet ctl={ctl} close={close} />
        }}
      </Opened>
    </CardsPage>
  )
}

/** The chosen voice as the relay calls it; nothing for the usual one. */
function useVoiceName(ctl: MultiNodeController) {
  // Undefined while no voice is chosen; the row then falls back to its default text.
  const id = useController(ctl, ({ ttsVoice }) => ttsVoice)
  const store = useController(ctl, speechVoicesFor)
  const { voices } = useStore(store)
  // The list is needed just to put a name to an id, so nothing is asked for while no voice is
  // chosen. Running again for another id costs nothing once the list is there, as load then
  // returns at once.
  useEffect(() => {
    if (id) void store.load()
  }, [store, id])
  // Until the list arrives, or if the voice isn't in it, the id itself is shown: "v1" first, then
  // the name that the list gives for it.
  return id && (voices?.find((voice) => voice.id === id)?.name ?? id)
}
