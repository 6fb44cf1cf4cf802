/*
 * Lays out the samples of the kit on one page, under a header with switches. The samples come from
 * the neighbouring modules and keep their own state, so they work independently of each other. The
 * switches act on the page as a whole: language and theme go through their shared setters, and
 * reduced motion goes through `stillMotion`.
 */
import { type ReactNode, useState } from 'react'
import { languageOptions, setLocale, useLocale, useTr } from '#i18n/locale.ts'
import { Chip } from '../kit/Chip.tsx'
import { PageHeader } from '../kit/PageHeader.tsx'
import { useTheme } from '../theme/themes.ts'
import { themes } from '../theme/themeTable.ts'
import { Buttons, Choices, Fields, Marks } from './controls.tsx'
import { Faces, Icons, Type } from './drawings.tsx'
import styles from './KitPage.module.css'
import { Menus, Questions, Sheets, Toasts } from './layers.tsx'
import { Rows, Sections } from './lists.tsx'
import { Headers, LongTexts, States, Waiting } from './states.tsx'
import { stillMotion } from './stillMotion.ts'

/** Every element of the kit in all its states; the switches at its head show it as each person has it. */
export function KitPage() {
  const tr = useTr()
  return (
    <div className={styles.page}>
      <PageHeader title="Kit">
        <Switches />
      </PageHeader>
      <div className={styles.samples}>
        <Sample name="按钮" of={<Buttons />} />
        <Sample name="字段" of={<Fields />} />
        <Sample name="选择" of={<Choices />} />
        <Sample name="标记" of={<Marks />} />
        <Sample name="行" of={<Rows />} />
        <Sample name="分组" of={<Sections />} />
        <Sample name="菜单" of={<Menus />} />
        <Sample name="面板" of={<Sheets />} />
        <Sample name="确认框" of={<Questions />} />
        <Sample name="提示" of={<Toasts />} />
        <Sample name="页头" of={<Headers />} />
        <Sample name="长文本" of={<LongTexts tr={tr} />} />
        <Sample name="载入" of={<Waiting />} />
        <Sample name="空与出错" of={<States />} />
        <Sample name="头像" of={<Faces />} />
        <Sample name="字" of={<Type />} />
        <Sample name="图标" of={<Icons />} />
      </div>
    </div>
  )
}

/**
 * `name` serves both as the visible heading and as the accessible name of the section.
 */
const Sample = ({ name, of }: { name: string; of: ReactNode }) => (
  <section className={styles.sample} aria-label={name}>
    <h2 className={styles.name}>{name}</h2>
    {of}
  </section>
)

/**
 * A chip is selected by comparing its id with the current locale or theme, so the hooks hold the
 * truth and no copy is kept here. Theme labels are translated; language labels are shown as they
 * stand.
 */
function Switches() {
  const tr = useTr()
  const locale = useLocale()
  const [theme, setTheme] = useTheme()
  return (
    <div className={styles.switches}>
      <Motion />
      {languageOptions.map(({ id, label }) => (
        <Chip key={id} selected={id === locale} onClick={() => setLocale(id)}>
          {label}
        </Chip>
      ))}
      {themes.map(({ id, label }) => (
        <Chip key={id} selected={id === theme} onClick={() => setTheme(id)}>
          {tr(label)}
        </Chip>
      ))}
    </div>
  )
}

function Motion() {
  const [still, setStill] = useState(false)
  // Both calls use `still` from the same render, so the page and the chip get the same new value.
  // `stillMotion` goes first, so that media queries made during the next render already get the
  // changed answer.
  const change = () => {
    stillMotion(!still)
    setStill(!still)
  }
  return (
    <Chip selected={still} onClick={change}>
      减弱动态
    </Chip>
  )
}
