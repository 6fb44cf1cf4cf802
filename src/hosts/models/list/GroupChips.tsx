/*
 * Draws one chip for the whole list and one for each section, and keeps the active chip in the
 * middle of its strip. A tap just reports the group through `onChoose`; the chip changes when the
 * new `active` comes back in. Without an active group the chip for the whole list is selected.
 */
import { useLayoutEffect, useRef } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { shortModelGroupLabel } from '../families.ts'
import styles from './GroupChips.module.css'
import type { ShownSection } from './ModelSections.tsx'
import { allGroupsKey } from './modelListScroll.ts'

interface Props {
  sections: readonly ShownSection[]
  /** The group that the list shows. */
  active: string | undefined
  /** The group of the present model. */
  current: string | undefined
  query: string
  onChoose: (group: string) => void
}

/** Leads to the groups of a long list of models. */
export function GroupChips({ sections, active = allGroupsKey, current, query, onChoose }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const bar = useRef<HTMLDivElement>(null)
  // Holds the query of the last effect run, in a ref so that updating it causes no further render.
  const lastQuery = useRef(query)
  useLayoutEffect(() => {
    // A new query changes the chips themselves, so the strip jumps; if just the group changed, it
    // glides.
    const behavior = lastQuery.current === query ? 'smooth' : 'instant'
    lastQuery.current = query
    // Relies on the `aria-selected` set below, and on the chip being a direct child of the element
    // that scrolls.
    const chip = bar.current?.querySelector<HTMLElement>('[aria-selected="true"]')
    const strip = chip?.parentElement
    if (!chip || !strip) return
    // The distance on screen plus `scrollLeft` gives the chip's place within the strip's content,
    // however far that is scrolled. A chip 60 wide at 300 in a strip 200 wide scrolls to 300 - 70
    // = 230. The browser limits values beyond either end.
    const before = chip.getBoundingClientRect().left - strip.getBoundingClientRect().left + strip.scrollLeft
    strip.scrollTo({ left: before - (strip.clientWidth - chip.offsetWidth) / 2, behavior })
  }, [active, query])

  const all = sections.reduce((sum, { found }) => sum + found.length, 0)
  const chips = [
    { group: allGroupsKey, label: tr('全部'), count: all },
    ...sections.map(({ group, families, found }) => ({
      group,
      label: shortModelGroupLabel(group, locale, families, tr),
      count: found.length,
    })),
  ]
  return (
    <div ref={bar} className={styles.bar}>
      <Strip role="tablist" aria-label={tr('模型分组')}>
        {chips.map(({ group, label, count }) => (
          <Chip key={group} role="tab" aria-selected={group === active} onClick={() => onChoose(group)}>
            {label}
            <small>{count}</small>
            {group === current && (
              <span className={styles.here} role="img" aria-label={tr('当前模型在这一组')} />
            )}
          </Chip>
        ))}
      </Strip>
    </div>
  )
}
