/*
 * Lets the user search for recipients, choose several, add a note and send. The chosen keys live
 * here in the order of choosing; rows, recent targets and chips all change them through the same
 * toggle. On each render the keys are matched against the current recipients to get the targets
 * that are shown and sent. The caller does the sending and reports back through busy, trouble and
 * the keys that onSend resolves to, which then leave the choice.
 */
import { useEffect, useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { FormFields } from '#ui/kit/FormFields.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { tellNews } from '#ui/tellNews.ts'
import { useSearchRoom } from '../useSearchRoom.ts'
import { RecentTargets } from './RecentTargets.tsx'
import { RecipientList } from './RecipientList.tsx'
import styles from './RecipientPicker.module.css'
import { RecipientStatus } from './RecipientStatus.tsx'
import { recentForwardItems } from './recents.ts'
import { type RecipientTarget, searchRecipients, sharedNames, targetsByKey } from './recipients.ts'
import type { Recipients } from './useRecipients.ts'

/**
 * Counted in UTF-16 units, as slice does; longer input is cut while typing or pasting.
 */
const longestNote = 500

interface Props {
  ctl: MultiNodeController
  title: string
  searchHint: string
  recipients: Recipients
  /** Keys of those that were sent to last. */
  recents: readonly string[]
  /** What is going on; nothing can be sent meanwhile. */
  busy: string
  /** Why the last try has failed. */
  trouble?: string
  /** Stops nothing that is under way. */
  close: Close
  /**
   * Run by the cancel button just before close. The sheet itself gets plain close, so closing it
   * that way doesn't call this.
   */
  onCancel?: () => void
  /** Stays open until everything is sent. */
  isHeld?: boolean | undefined
  /**
   * Gets the targets in the order in which they were chosen. After a failure it answers the keys of those who have it all
   * the same: they leave the choice, so that another try has nothing for them.
   */
  onSend: (targets: readonly RecipientTarget[], note: string) => Promise<readonly string[]>
}

/** Where something goes: any number of chats, people and AIs, and a few words for them. */
export function RecipientPickerSheet(props: Props) {
  const { busy, close, ctl, isHeld, onCancel, onSend, recents, recipients, searchHint, title, trouble } =
    props
  const tr = useTr()
  const search = useSearchBox()
  const room = useSearchRoom()
  // Keys and not targets, since the recipients may be loaded anew while the choice stands.
  const [keys, setKeys] = useState<readonly string[]>([])
  const [note, setNote] = useState('')
  const { sections, status } = recipients
  // Built from all sections and not from the search results, so that a search doesn't drop anybody
  // already chosen.
  const known = targetsByKey(sections)
  const shared = sharedNames(known.values())
  // A key without a current target is skipped, not removed: with keys ['a', 'x'] and only 'a'
  // known, one chip is shown and one target sent, and 'x' counts again if it comes back.
  const picked = keys.flatMap((key) => known.get(key) ?? [])
  const found = searchRecipients(sections, search.applied, recipients)
  // New keys go to the end, which keeps the order that onSend is promised. A disabled target
  // changes nothing.
  const toggle = ({ disabled, key }: RecipientTarget) => {
    if (!disabled) setKeys(keys.includes(key) ? keys.filter((other) => other !== key) : [...keys, key])
  }
  const send = async () => {
    const reached = await onSend(picked, note.trim())
    // Filters the latest keys, because those captured at the tap may be outdated after the wait.
    // With 'a', 'b', 'c' chosen and 'b' reached, 'a' and 'c' stay for another try.
    setKeys((keys) => keys.filter((key) => !reached.includes(key)))
  }
  const pickedKeys = new Set(keys)
  const cancel = () => {
    onCancel?.()
    close()
  }
  // What is chosen or written now would go to nobody.
  const isLocked = busy !== ''
  // Closing is barred only when the sheet is held and busy at once. A busy sheet that isn't held
  // can be closed, and the work goes on unless onCancel stops it.
  const isFree = !isHeld || !isLocked

  // Recent targets are left out during a search. The line about finding nothing waits until there
  // is no status, so both never show together.
  return (
    <Sheet
      title={title}
      close={close}
      mayClose={() => isFree}
      foot={
        <div className={styles.foot}>
          {picked.length > 0 && (
            <PickedTargets picked={picked} shared={shared} isLocked={isLocked} onRemove={toggle} />
          )}
          {room.isNoteShown && (
            <TextField
              label={tr('给这条加句话(选填)')}
              labelHidden
              placeholder={tr('给这条加句话(选填)')}
              value={note}
              readOnly={isLocked}
              onFocus={room.onNoteFocus}
              onChange={(text) => setNote(text.slice(0, longestNote))}
            />
          )}
          {busy && (
            <p className={styles.busy} role="status">
              {busy}
            </p>
          )}
          {trouble && (
            <p className={styles.trouble} role="alert">
              {trouble}
            </p>
          )}
          <div className={styles.actions}>
            <Button size="tall" disabled={!isFree} onClick={cancel}>
              {tr('取消')}
            </Button>
            <Button
              size="tall"
              kind="primary"
              disabled={picked.length === 0}
              busy={isLocked}
              onClick={() => void send()}
            >
              {picked.length > 0 ? `${tr('发送')}(${picked.length})` : tr('发送')}
            </Button>
          </div>
        </div>
      }
    >
      <FormFields className={styles.list} waits={isLocked}>
        <fieldset className={styles.search} onFocus={room.onSearchFocus}>
          <SearchField {...search.inputProps} placeholder={searchHint} />
        </fieldset>
        {!search.searching && (
          <RecentTargets
            ctl={ctl}
            targets={recentForwardItems(recents, known)}
            pickedKeys={pickedKeys}
            shared={shared}
            onToggle={toggle}
          />
        )}
        {status && <RecipientStatus status={status} />}
        <RecipientList
          ctl={ctl}
          sections={found}
          query={search.applied}
          pickedKeys={pickedKeys}
          onToggle={toggle}
        />
        {found.length === 0 && !status && (
          <p ref={tellNews} className={styles.empty}>
            {tr(search.searching ? '没有匹配的会话' : '没有可转发的会话')}
          </p>
        )}
      </FormFields>
    </Sheet>
  )
}

interface PickedProps {
  picked: readonly RecipientTarget[]
  shared: ReadonlySet<string>
  isLocked: boolean
  onRemove: (target: RecipientTarget) => void
}

/**
 * The chosen targets as chips above the note. A tap on one calls onRemove, which is the toggle of
 * the sheet and takes the target out because it is chosen.
 */
function PickedTargets({ isLocked, onRemove, picked, shared }: PickedProps) {
  const tr = useTr()
  const strip = useRef<HTMLDivElement>(null)
  const { length } = picked
  // Scrolls to the newest chip. It depends on the length because picked is a new array on every
  // render and would move the strip each time. The void keeps the effect from returning a value,
  // which React would take for a cleanup.
  useEffect(() => void strip.current?.scrollTo({ left: strip.current.scrollWidth }), [length])
  return (
    <div ref={strip} className={styles.picked}>
      {/* They come to lie where a row was just tapped. */}
      <div ref={ignoreEarlyTaps} className={styles.chips}>
        {picked.map((target) => (
          <button
            key={target.key}
            type="button"
            className={styles.chip}
            aria-label={`${tr('取消选择')} ${target.name}`}
            aria-description={target.sub || undefined}
            disabled={isLocked}
            onClick={() => onRemove(target)}
          >
            <span className={styles.chipName}>{target.name}</span>
            {shared.has(target.name) && <span className={styles.chipNote}>{target.sub}</span>}
            <Icon name="close" size={14} />
          </button>
        ))}
      </div>
    </div>
  )
}
