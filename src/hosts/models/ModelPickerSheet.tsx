/*
 * Shows the sheet in which a model is looked up and chosen. Cards become families, families become
 * sections, and the search text decides what is left of each section; the chips, the count and the
 * list are drawn from that one result. A `ModelListScroll` store is shared between the list, which
 * it moves and watches, and the chips, which read the group in sight from it. A tap on a model
 * leads straight to `pick`, or first to the providers on a layer above, whose choice ends in
 * `pick` too.
 */
import { useLayoutEffect, useState } from 'react'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import { useBackHandlerWhen } from '#ui/layers/back.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import {
  hasModelGroups,
  type ModelFamily,
  matchesModelQuery,
  modelFamilies,
  modelGroupLabel,
  modelSections,
  needsProviderChoice,
} from './families.ts'
import { type GhostModel, GhostRow } from './list/GhostRow.tsx'
import { GroupChips } from './list/GroupChips.tsx'
import { ModelSections, type ShownSection } from './list/ModelSections.tsx'
import { ModelListScroll } from './list/modelListScroll.ts'
import { ModelFoot, type ModelFootProps } from './ModelFoot.tsx'
import styles from './ModelPickerSheet.module.css'
import type { ModelCard } from './modelCards.ts'
import { ProvidersSheet } from './ProvidersSheet.tsx'
import { RecentModelsSheet } from './RecentModelsSheet.tsx'
import { cardOfPick, nextRecentPickTime, recordRecentPick, useRecentPicks } from './recentModels.ts'

export interface ModelPickerProps extends ModelFootProps {
  /**
   * Several cards may be ways to the same model; they are joined into one family before anything
   * is counted or shown.
   */
  items: readonly ModelCard[]
  /**
   * A family counts as current when the card that stands for it has this key. If none has it, no
   * row is marked and the list doesn't scroll to a model.
   */
  currentKey?: string
  /** The present model, when it can't be chosen any more. */
  ghost?: GhostModel
  /** The account's credits. */
  balance?: number
  /** Stands over models that have no groups. */
  flatTitle?: string
  /** Where the models are kept that were chosen lately, from `recentModelsKey`. */
  recentScope?: string
  /** Gets the key of the chosen card, and answers true once that model is the one in use. The caller closes the sheet. */
  onPick: (key: string) => unknown
  onClose: Close
}

/**
 * A layer holds just the scope or the model's key, not the cards. What it shows is looked up again
 * in each render, so an open layer follows changes in `items`.
 */
type Layer = { kind: 'recent'; scope: string } | { kind: 'providers'; modelKey: string }

/** Lets the user choose the model with which an assistant answers from the next message on. */
export function ModelPickerSheet(props: ModelPickerProps) {
  const { items, currentKey, ghost, balance, flatTitle, recentScope, onPick, onClose } = props
  const tr = useTr()
  const locale = useLocale()
  const box = useSearchBox()
  const { applied: query, searching: isSearching } = box
  const layer = useOver<Layer>()
  // The initializer function runs once, so the same object lives as long as the sheet. A new one
  // in each render would forget the attached list, the user's touch and the model already shown.
  const [scroll] = useState(() => new ModelListScroll())
  const { group } = useStore(scroll)

  // This is a new array in each render, which is why the layout effect below depends on its length
  // and not on the array itself.
  const families = modelFamilies(items, currentKey)
  // Takes the text as an argument because `search` needs the sections for a text that `query`
  // doesn't hold yet.
  const sectionsFor = (searched: string) =>
    modelSections(families)
      .map((section): ShownSection => {
        // The label comes from the whole section and is part of what is searched, so typing a
        // group's name finds the models in that group, even if their own names lack it.
        const label = modelGroupLabel(section.group, locale, section.families, tr)
        const found = section.families.filter((one) => matchesModelQuery(one, searched, locale, label))
        // `families` stays complete beside `found`, so that a head can say 3 / 12 for three hits
        // among twelve models.
        return { ...section, label, found }
      })
      .filter(({ found }) => found.length > 0)
  const sections = sectionsFor(query)
  const foundCount = sections.reduce((sum, { found }) => sum + found.length, 0)
  // Asks the unfiltered families, so a search that leaves nothing but ungrouped models doesn't
  // switch the list to its flat form.
  const isGrouped = hasModelGroups(families)
  const current = families.find(({ card }) => card.key === currentKey)
  // Three results are possible: the trimmed group, an empty string for a current model without a
  // group, and undefined when no current model is listed. The first two must equal the `group` of
  // a section, since chips and scrolling compare them.
  const currentGroup = current?.card.group?.trim() ?? (current && '')

  const picks = useRecentPicks(recentScope)
  // A pick for which no card is found is dropped here, so its model doesn't appear among the
  // recent ones.
  const recent = picks.flatMap((pick) => cardOfPick(items, pick) ?? [])
  const hasRecent = recentScope !== undefined && recent.length > 0 && !isSearching

  const search = (text: string) => {
    // Text that differs from the applied query just by outer spaces changes no result, so the list
    // keeps its place.
    if (text.trim() === query) return
    // After applying, the sections are worked out from `text`, because `query` still has its old
    // value in this call. `beginWith` also marks the list as touched, so it no longer moves to the
    // current model by itself.
    box.inputProps.onApply(text)
    scroll.beginWith(text.trim() ? sectionsFor(text)[0]?.group : currentGroup)
  }
  const endSearch = () => {
    box.clear()
    scroll.beginWith(currentGroup)
  }
  // Looks at the raw field and not at the applied query, so Back and Escape also clear text that
  // hasn't been applied yet or consists of spaces.
  const isTyped = box.inputProps.value !== ''
  useBackHandlerWhen(isTyped, () => {
    endSearch()
    return true
  })
  // Runs before the browser paints, so the list isn't first seen at its top. The number of
  // families is a dependency because the current model may arrive later; the returned cleanup
  // cancels the frame still waiting.
  useLayoutEffect(
    () => scroll.showCurrent(currentKey, currentGroup),
    [scroll, currentKey, currentGroup, families.length],
  )

  const pick = async (card: ModelCard) => {
    // The layer goes at once, without waiting for `onPick` to finish.
    layer.clear()
    // Taken before the wait, so the time belongs to the tap and not to the moment when `onPick`
    // was done. The 0 is never stored, as nothing is recorded without a scope.
    const time = recentScope ? nextRecentPickTime(recentScope) : 0
    const isApplied = await onPick(card.key)
    // `onPick` may return anything, so the comparison is strict: undefined or another truthy value
    // leaves the recent models as they are.
    if (isApplied === true && recentScope) await recordRecentPick(recentScope, card, time)
  }
  const openProviders = ({ card }: ModelFamily) => {
    // Without an offering there is no `modelKey` by which the layer could find the family again,
    // so nothing opens.
    if (card.offering) layer.open({ kind: 'providers', modelKey: card.offering.modelKey })
  }
  // Counts families, not ways: a model with four providers adds one. A search with 3 hits among 40
  // models gives "3 / 40".
  const count = isSearching ? `${foundCount} / ${families.length}` : families.length
  return (
    <Sheet
      title={tr('选择模型')}
      note={
        balance !== undefined &&
        `${tr('余额')} ${balance.toLocaleString(locale === 'zh' ? 'zh-CN' : 'en')} ${tr('积分')}`
      }
      close={onClose}
      tall
      foot={<ModelFoot {...props} />}
    >
      <div
        className={styles.picker}
        onKeyDownCapture={(event) => {
          // Escape during text composition belongs to the input method and must not wipe the
          // search. With an empty field the key is left alone too.
          if (event.key !== 'Escape' || isComposingKey(event.nativeEvent) || !isTyped) return
          event.preventDefault()
          endSearch()
        }}
      >
        <div className={styles.search}>
          <div className={styles.field}>
            <SearchField
              {...box.inputProps}
              onApply={search}
              placeholder={tr('搜索模型、分组')}
              count={isSearching ? count : fillPlaceholders(tr('{n} 个模型'), { n: count })}
            />
          </div>
          {hasRecent && (
            <Button icon="clock" onClick={() => layer.open({ kind: 'recent', scope: recentScope })}>
              {tr('最近')}
            </Button>
          )}
        </div>
        {isGrouped && foundCount > 0 && (
          <GroupChips
            sections={sections}
            active={group}
            current={isSearching ? undefined : currentGroup}
            query={query}
            onChoose={(chosen) => scroll.goTo(chosen)}
          />
        )}
        <div ref={scroll.attach} className={styles.list}>
          {ghost && !isSearching && <GhostRow {...ghost} />}
          {isSearching && foundCount === 0 && <NothingFound query={query} onClear={endSearch} />}
          <ModelSections
            sections={sections}
            title={isGrouped ? undefined : (flatTitle ?? '')}
            query={query}
            currentKey={currentKey}
            onChoose={(chosen) =>
              needsProviderChoice(chosen, currentKey) ? openProviders(chosen) : void pick(chosen.card)
            }
            onProviders={openProviders}
          />
        </div>
      </div>
      <Opened over={layer}>
        {(shown, close) => {
          // Both layers share these. Their choice runs through `pick`, which clears the layer
          // itself, so `close` serves for leaving without a choice.
          const choice = { currentKey, onPick: (card: ModelCard) => void pick(card), close }
          if (shown.kind === 'recent')
            return (
              hasRecent && shown.scope === recentScope && <RecentModelsSheet {...choice} cards={recent} />
            )
          // Undefined once the model has left `items`, and then the layer shows nothing.
          const family = families.find(({ card }) => card.offering?.modelKey === shown.modelKey)
          return family && <ProvidersSheet {...choice} family={family} />
        }}
      </Opened>
    </Sheet>
  )
}

/**
 * Trims the query for display, so that typed outer spaces don't appear inside the quotation marks.
 */
function NothingFound({ query, onClear }: { query: string; onClear: () => void }) {
  const tr = useTr()
  return (
    <div className={styles.nothing}>
      <p>{fillPlaceholders(tr('没有找到「{q}」相关模型'), { q: query.trim() })}</p>
      <p className={styles.hint}>{tr('换个关键词试试，比如型号的一部分')}</p>
      <Button onClick={onClear}>{tr('清空搜索')}</Button>
    </div>
  )
}
