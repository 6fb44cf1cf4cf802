/*
 * Draws one button of the tab bar with icon, label and badge, and reports a click through
 * onSelect. TabGlass finds the buttons by data-tab and reads the chosen one from the class "on",
 * so changing either here breaks the indicator there.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MainTab } from './mainTabs.ts'

interface Props {
  tab: MainTab
  selected: boolean
  /** What waits there. */
  badge?: ReactNode
  onSelect: () => void
}

export function TabButton({ tab, selected, badge, onSelect }: Props) {
  const tr = useTr()
  return (
    <button
      type="button"
      data-tab={tab.id}
      className={selected ? 'on' : undefined}
      aria-current={selected ? 'page' : undefined}
      onClick={onSelect}
    >
      <TabBarIcon paths={tab.icon} />
      <span>{tr(tab.label)}</span>
      {badge}
    </button>
  )
}

/**
 * Each path is its own React key, so an icon must not list the same path twice.
 */
const TabBarIcon = ({ paths, size = 22 }: { paths: readonly string[]; size?: number }) => (
  <svg
    width={size}
    height={size}
    viewBox="0 0 24 24"
    fill="none"
    stroke="currentColor"
    strokeWidth={1.75}
    strokeLinecap="round"
    strokeLinejoin="round"
    aria-hidden="true"
    focusable="false"
  >
    {paths.map((path) => (
      <path key={path} d={path} />
    ))}
  </svg>
)
