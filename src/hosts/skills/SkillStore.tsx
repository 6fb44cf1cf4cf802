/*
 * Shows the store's catalogue as a card of entries, or a message while it is missing, failed or
 * empty. It remembers which entry is open, so at most one is open at a time. An installation goes
 * from `StoreEntry` through `onInstall` to the parent, and its result decides whether the entry
 * closes.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Card } from '#ui/kit/Card.tsx'
import { ErrorState } from '#ui/kit/EmptyState.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import page from './SkillsManager.module.css'
import { StoreEntry } from './StoreEntry.tsx'
import type { SkillPlace } from './skillPlace.ts'
import type { SkillsListing, SkillWorld, StoreSkill } from './skillRecords.ts'

interface Props {
  trouble: string | undefined
  busy: string | undefined
  hostName: string
  canChange: boolean
  place: SkillPlace | undefined
  catalogue: readonly StoreSkill[] | undefined
  /** Why the catalogue couldn't be had. */
  error: string | undefined
  listing: SkillsListing | undefined
  onRetry: () => void
  onInstall: (entry: StoreSkill, worlds: readonly SkillWorld[], hostName: string) => Promise<boolean>
}

/** What the store has for the shown world. */
export function SkillStore(props: Props) {
  const { trouble, busy, hostName, canChange, place, catalogue, error, listing, onRetry, onInstall } = props
  const tr = useTr()
  const [choosing, setChoosing] = useState<string>()
  // `trouble` arrives translated and outranks `error`, which gets a prefix here.
  const message = trouble ?? (error && tr('技能加载失败: ') + error)
  // Must precede the loading test: after a failed first load there is no catalogue, and the
  // spinner would hide the error and its retry button.
  if (message) return <ErrorState scene="code" message={message} onRetry={onRetry} />
  if (!catalogue || !place)
    return (
      <p className={page.waiting} role="status">
        <Spinner /> {tr('加载中…')}
      </p>
    )
  if (!catalogue.length) return <p className={page.empty}>{tr('商店里还没有技能。')}</p>
  return (
    <div className={page.store}>
      <Card>
        {catalogue.map((entry) => (
          <StoreEntry
            key={entry.id}
            entry={entry}
            place={place}
            listing={listing}
            hostName={hostName}
            isOpen={choosing === entry.id}
            isBusy={busy === entry.id}
            disabled={busy !== undefined || !canChange}
            onOpen={() => setChoosing(entry.id)}
            onInstall={async (worlds) => {
              const isDone = await onInstall(entry, worlds, hostName || tr('选择电脑'))
              // A refused or failed installation leaves the entry open for another try. The
              // updater compares ids, so a different entry opened meanwhile stays open.
              if (isDone) setChoosing((open) => (open === entry.id ? undefined : open))
            }}
            onCancel={() => setChoosing(undefined)}
          />
        ))}
      </Card>
    </div>
  )
}
