import {
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { errorMessage } from '#relay/errors.ts'
import type { SkillPackage, SkillPackageList } from '#shared/hosts/skillPackages.ts'
import { applySkillMenuPick, skillMenuQuery } from '#shared/im/atMenus.ts'
import { PaneActiveContext, useBackHandlerWhen } from '#ui/layers/back.ts'
import {
  type ComposerField,
  getComposerSelection,
  getComposerText,
  setComposerCaret,
} from './composerText.ts'
import { SkillPackagePanel } from './SkillPackagePanel.tsx'

interface Options {
  /** The draft, and what changes it. */
  value: string
  onChange: (text: string) => void
  inputRef: RefObject<ComposerField | null>
  /** Names what the packages belong to; another one loads them anew. */
  scopeKey: string
  enabled: boolean
  load: () => Promise<SkillPackageList>
}

interface SkillPackageMenu {
  /** Stands above the field while the menu is open. */
  panel: ReactNode
  /** Enter in another way: takes the active row, and says whether it was meant for the menu at all. */
  pick: () => boolean
  /** Sees each key first; true when the composer must leave it alone. */
  onKeyDown: (event: KeyboardEvent, composing: boolean) => boolean
  /** Takes note of where the caret is, after each edit and each change of the selection. */
  syncSelection: (field: ComposerField) => void
}

interface Loaded {
  key: string
  list?: SkillPackageList
  error?: string
}

/** An "@" at the beginning of a message offers the skill packages of the computer. */
export function useSkillPackageMenu(options: Options): SkillPackageMenu {
  const { value, onChange, inputRef, scopeKey, enabled, load } = options
  const isShown = useContext(PaneActiveContext)
  const [selection, setSelection] = useState({ value, start: value.length, end: value.length })
  const [dismissed, setDismissed] = useState<string>()
  const [loaded, setLoaded] = useState<Loaded>()
  const [retries, setRetries] = useState(0)
  const [active, setActive] = useState({ of: '', index: 0 })
  const caretToSet = useRef<{ text: string; caret: number }>(undefined)

  const isInStep = selection.value === value
  const query = skillMenuQuery(
    value,
    isInStep ? selection.start : value.length,
    isInStep ? selection.end : value.length,
  )
  const place = JSON.stringify([scopeKey, query])
  if (query === undefined && dismissed !== undefined) setDismissed(undefined)
  const open = enabled && isShown && query !== undefined && place !== dismissed

  const fetchList = useEffectEvent(load)
  useEffect(() => {
    if (!open) return
    let isWanted = true
    const take = (result: Omit<Loaded, 'key'>) => isWanted && setLoaded({ key: scopeKey, ...result })
    setLoaded(undefined)
    fetchList().then(
      (list) => take({ list }),
      (error: unknown) => take({ error: errorMessage(error) }),
    )
    return () => {
      isWanted = false
    }
  }, [open, scopeKey, retries])
  useLayoutEffect(() => {
    const wanted = caretToSet.current
    if (wanted?.text !== value || !inputRef.current) return
    caretToSet.current = undefined
    setComposerCaret(inputRef.current, wanted.caret)
  }, [value])

  const current = loaded?.key === scopeKey ? loaded : undefined
  const wanted = query?.toLocaleLowerCase() ?? ''
  const rows = current?.list?.packages.filter(({ name }) => name.toLocaleLowerCase().includes(wanted)) ?? []
  const activeIndex = active.of === place ? Math.min(active.index, Math.max(0, rows.length - 1)) : 0

  /** Words aren't parted in Chinese: what fits no package is a whole sentence, and Enter sends it. */
  const takesEnter = open && (!current || rows.length > 0)

  const dismiss = () => setDismissed(place)
  useBackHandlerWhen(open, () => {
    dismiss()
    return true
  })
  const choose = (chosen: SkillPackage | undefined) => {
    if (!open || !chosen?.available) return
    const field = inputRef.current
    const picked = applySkillMenuPick(value, chosen.insertText)
    dismiss()
    field?.focus({ preventScroll: true })
    if (picked.text === value) {
      if (field) setComposerCaret(field, picked.caret)
      return
    }
    caretToSet.current = picked
    onChange(picked.text)
  }
  const move = (step: number) =>
    setActive({ of: place, index: rows.length && (activeIndex + step + rows.length) % rows.length })

  const onKeyDown = (event: KeyboardEvent, composing: boolean) => {
    const { key, nativeEvent, shiftKey, ctrlKey, metaKey, altKey } = event
    const picks = key === 'Enter' || key === 'Tab'
    if (composing || nativeEvent.isComposing) return picks
    if (!open || (key === 'Enter' && !takesEnter)) return false
    if (key === 'Escape') dismiss()
    else if (key === 'ArrowDown') move(1)
    else if (key === 'ArrowUp') move(-1)
    else if (picks && !shiftKey && !ctrlKey && !metaKey && !altKey) choose(rows[activeIndex])
    else return false
    event.preventDefault()
    return true
  }
  const pick = () => {
    if (takesEnter) choose(rows[activeIndex])
    return takesEnter
  }
  const syncSelection = (field: ComposerField) =>
    setSelection({ value: getComposerText(field), ...getComposerSelection(field) })

  const panel = open && (
    <SkillPackagePanel
      rows={rows}
      activeIndex={activeIndex}
      state={current}
      hasQuery={query !== ''}
      onChoose={choose}
      onClose={dismiss}
      onRetry={() => setRetries(retries + 1)}
    />
  )
  return { panel, pick, onKeyDown, syncSelection }
}
