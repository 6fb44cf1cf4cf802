/*
 * Holds the sheets for language, theme and font size, each reading its setting from a hook or the
 * locale store and writing it back there. Language and theme are single choices that close their
 * sheet. The font size uses a slider and a preview instead, and applies each step while the sheet
 * stays open.
 */
import { useEffect } from 'react'
import { languageOptions, prepareEnglish, setLocale, useLocale, useTr } from '#i18n/locale.ts'
import { Avatar } from '#ui/kit/Avatar.tsx'
import { Slider } from '#ui/kit/Slider.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useTheme } from '#ui/theme/themes.ts'
import { themes } from '#ui/theme/themeTable.ts'
import { fontScaleIndex, fontScaleStep, fontScaleSteps, useFontScale } from '../fontScale.ts'
import { OptionSheet } from './OptionSheet.tsx'
import styles from './SettingSheets.module.css'

interface Props {
  close: Close
}

/**
 * The labels go in as languageOptions has them, without tr, and each language's native name
 * becomes the note.
 */
export function LanguageSheet({ close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // Runs when the sheet opens, before anything is chosen. The void keeps React from taking the
  // result for a cleanup.
  useEffect(() => void prepareEnglish(), [])
  return (
    <OptionSheet
      title={tr('语言')}
      options={languageOptions.map(({ id, label, native }) => ({ id, label, note: native }))}
      current={locale}
      onChoose={setLocale}
      close={close}
    />
  )
}

export function ThemeSheet({ close }: Props) {
  const tr = useTr()
  // The setter is passed on as onChoose, so it gets the chosen theme's id.
  const [theme, setTheme] = useTheme()
  return (
    <OptionSheet
      title={tr('外观')}
      options={themes.map(({ id, label }) => ({
        id,
        label: tr(label),
      }))}
      current={theme}
      onChoose={setTheme}
      close={close}
    />
  )
}

/** Stays open, so that the size can be tried out. */
export function FontSizeSheet({ close }: Props) {
  const tr = useTr()
  const [id, setId] = useFontScale()
  // The setting is kept as an id but the slider works with positions, from 0 to the number of
  // steps less one. A move is therefore turned back into a step, and that step's id is stored.
  const index = fontScaleIndex(id)
  return (
    <Sheet title={tr('字体大小')} close={close}>
      <div className={styles.preview} aria-hidden="true">
        <div className={styles.incoming}>
          <Avatar name="张" size={36} />
          <p className={styles.bubble}>{tr('这是聊天文字的大小')}</p>
        </div>
        <p className={styles.bubble} data-own>
          {tr('拖一下试试')}
        </p>
      </div>
      <Slider
        label={tr('字体大小')}
        valueText={tr(fontScaleStep(index).label)}
        min={0}
        max={fontScaleSteps.length - 1}
        value={index}
        onChange={(chosen) => setId(fontScaleStep(chosen).id)}
      />
      <div className={styles.scale} aria-hidden="true">
        {fontScaleSteps.map((step) => (
          <span key={step.id} data-current={step.id === id || undefined}>
            {tr(step.label)}
          </span>
        ))}
      </div>
    </Sheet>
  )
}
