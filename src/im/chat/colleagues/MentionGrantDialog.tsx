/*
 * Lets the owner set how one member may ask: one of the policies, or a number of times. The parent
 * holds the grant, while the dialog holds only `typed`, the text being written, which is undefined
 * when nobody writes. That text becomes a grant when the field is left, when another policy is
 * pressed or when the sheet closes. A press on a policy button also blurs the field first, so
 * `choose` and the field's `commit` have to agree on which of them reports the number.
 */
import { type FocusEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { isFieldLeft } from '#ui/isFieldLeft.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import {
  type MentionGrant,
  mentionPolicies,
  policyLabel,
  quotaOf,
} from '../../data/live/cards/mentionGrants.ts'
import styles from './MentionRoster.module.css'

const firstQuota = 3

interface Props extends MentionGrant {
  name: string
  onChange: (grant: MentionGrant) => void
  onClose: Close
}

/** How often one member of a group may ask a colleague for help. */
export function MentionGrantDialog({ name, onChange, onClose, policy, quota }: Props) {
  const [typed, setTyped] = useState<string>()
  // Pressing the policy that already holds reports nothing. Only the choice of a quota leaves the
  // dialog open, so that its number can be changed.
  const choose = (chosen: (typeof mentionPolicies)[number]) => {
    // With nothing typed, a used-up quota of 0 is offered as 1, and a missing one as 3.
    const times = typed === undefined ? Math.max(1, quota ?? firstQuota) : quotaOf(typed)
    setTyped(undefined)
    if (chosen !== policy)
      onChange(chosen === 'quota' ? { policy: chosen, quota: times } : { policy: chosen })
    if (chosen !== 'quota') onClose()
  }
  const tr = useTr()
  /** What stands in the field counts. */
  const commit = () => {
    // Blurring runs the field's `onBlur`, which hands over the number before the sheet goes.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
    return true
  }
  return (
    <Sheet title={name} close={onClose} mayClose={commit}>
      <div className={styles.policies}>
        {mentionPolicies.map((one) => (
          <button
            key={one}
            type="button"
            className={styles.policy}
            data-grant
            data-once
            aria-pressed={one === policy}
            onClick={() => choose(one)}
          >
            {policyLabel(one, tr)}
            {one === policy && <Icon name="check" size={18} />}
          </button>
        ))}
      </div>
      {/* The member may use up the last time while the owner writes. */}
      {(policy === 'quota' || typed !== undefined) && (
        <QuotaField
          quota={quota}
          typed={typed}
          onType={setTyped}
          onChange={(quota) => onChange({ policy: 'quota', quota })}
          onClear={() => {
            onChange({ policy: 'ask' })
            onClose()
          }}
        />
      )}
    </Sheet>
  )
}

interface QuotaProps {
  quota: number | undefined
  /** Nothing until somebody writes. */
  typed: string | undefined
  onType: (typed: string | undefined) => void
  onChange: (quota: number) => void
  onClear: () => void
}

function QuotaField({ onChange, onClear, onType, quota, typed }: QuotaProps) {
  const tr = useTr()
  const shown = typed ?? String(quota ?? firstQuota)
  const commit = (event: FocusEvent) => {
    // A focusout while the field keeps its focus must not end the writing.
    if (!isFieldLeft(event)) return
    const { relatedTarget } = event
    // Those buttons set something else, except for the one that is chosen.
    if (relatedTarget instanceof Element && relatedTarget.closest('[data-grant]:not([aria-pressed="true"])'))
      return
    // Text out of range is brought into it: 1200 becomes 999. Dropping `typed` makes the field
    // show the parent's quota again.
    const value = quotaOf(shown)
    onType(undefined)
    if (value !== quota) onChange(value)
  }
  return (
    <TextField
      label={tr('剩余次数')}
      inputMode="numeric"
      value={shown}
      onChange={onType}
      onBlur={commit}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      after={<IconButton icon="close" size={16} label={tr('清空次数')} data-grant onClick={onClear} />}
    />
  )
}
