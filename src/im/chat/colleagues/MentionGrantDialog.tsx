import { type FocusEvent, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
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
  onClose: () => void
}

/** How often one member of a group may ask a colleague for help. */
export function MentionGrantDialog({ name, onChange, onClose, policy, quota }: Props) {
  const choose = (chosen: (typeof mentionPolicies)[number]) => {
    const times = Math.max(1, quota ?? firstQuota)
    if (chosen !== policy)
      onChange(chosen === 'quota' ? { policy: chosen, quota: times } : { policy: chosen })
    if (chosen !== 'quota') onClose()
  }
  const tr = useTr()
  const close = () => {
    // What stands in the field counts.
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur()
    onClose()
  }
  return (
    <Sheet title={name} close={close}>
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
      {policy === 'quota' && (
        <QuotaField
          key={quota}
          quota={quota}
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
  onChange: (quota: number) => void
  onClear: () => void
}

function QuotaField({ onChange, onClear, quota }: QuotaProps) {
  const tr = useTr()
  const [typed, setTyped] = useState(String(quota ?? firstQuota))
  const commit = ({ relatedTarget }: FocusEvent) => {
    // Those buttons set something else, except for the one that is chosen.
    if (relatedTarget instanceof Element && relatedTarget.closest('[data-grant]:not([aria-pressed="true"])'))
      return
    const value = quotaOf(typed)
    setTyped(String(value))
    if (value !== quota) onChange(value)
  }
  return (
    <TextField
      label={tr('剩余次数')}
      inputMode="numeric"
      value={typed}
      onChange={setTyped}
      onBlur={commit}
      onKeyDown={(event) => event.key === 'Enter' && event.currentTarget.blur()}
      after={<IconButton icon="close" size={16} label={tr('清空次数')} data-grant onClick={onClear} />}
    />
  )
}
