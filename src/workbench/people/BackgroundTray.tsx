/*
 * Lists a colleague's background items as buttons and keeps an ended one on screen until its fade
 * is over. The tray holds the entries shown so far as state, and trayEntries merges the incoming
 * items into them. An entry marked as leaving runs a timer in its own Entry, which then has the
 * tray drop it.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import type { BackgroundItem } from '../records/activity.ts'
import { useWorkbenchTr, type WorkbenchTranslate } from '../texts/workbenchTr.ts'
import styles from './BackgroundTray.module.css'
import { Pulse } from './Pulse.tsx'
import { bgTrayLeaveMs, type TrayEntry, trayEntries } from './trayEntries.ts'

const icons: Readonly<Record<string, IconName>> = {
  process: 'settings',
  command: 'settings',
  team: 'users',
  subagent: 'users',
}

/**
 * A count goes before the status: 2 done of 5 reads 2/5 even while queued. A missing or zero total
 * falls through to words.
 */
function progressOf({ doneCount = 0, status, totalCount = 0 }: BackgroundItem, tr: WorkbenchTranslate) {
  if (totalCount > 0) return `${doneCount}/${totalCount}`
  if (status === 'queued' || status === 'pending') return tr('排队中', 'Queued')
  return status === 'cancelling' ? tr('停止中') : tr('运行中', 'Running')
}

interface Props {
  /** Whose work it is. */
  name: string
  items: readonly BackgroundItem[]
  onOpen: () => void
}

/** What a colleague has under way in the background; whatever ends fades out. */
export function BackgroundTray({ name, items, onOpen }: Props) {
  const tr = useWorkbenchTr()
  const [shown, setShown] = useState<readonly TrayEntry[]>(() => trayEntries([], items))
  const entries = trayEntries(shown, items)
  // Setting state while rendering makes React render again at once. It relies on trayEntries
  // handing back the same array when nothing changed; a new one each time would loop.
  if (entries !== shown) setShown(entries)
  if (entries.length === 0) return null
  const remove = (key: string) => setShown((before) => before.filter((entry) => entry.key !== key))
  return (
    <ul className={styles.tray} aria-label={`${name} · ${tr('后台任务', 'Background tasks')}`}>
      {entries.map((entry) => (
        <Entry key={entry.key} entry={entry} onOpen={onOpen} onGone={() => remove(entry.key)} />
      ))}
    </ul>
  )
}

function Entry({ entry, onOpen, onGone }: { entry: TrayEntry; onOpen: () => void; onGone: () => void }) {
  const tr = useWorkbenchTr()
  const { item, leaving } = entry
  // The tray passes a new onGone on each render. As an effect event it stays out of the
  // dependencies, so a render midway doesn't restart the timer.
  const leave = useEffectEvent(onGone)
  useEffect(() => {
    if (!leaving) return
    const timer = setTimeout(() => leave(), bgTrayLeaveMs)
    return () => clearTimeout(timer)
  }, [leaving])
  return (
    <li data-leaving={leaving || undefined}>
      <button type="button" className={styles.entry} title={item.label} onClick={onOpen}>
        <Pulse />
        <Icon name={icons[item.kind] ?? 'sparkles'} size={12} full />
        <span>{item.label}</span>
        <small>{progressOf(item, tr)}</small>
      </button>
    </li>
  )
}
