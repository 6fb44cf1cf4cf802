import { Fragment } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { Button } from '#ui/kit/Button.tsx'
import styles from './PickerEmptyState.module.css'

interface Props {
  icon: IconName
  title: string
  body: string
  /** The way through the settings of the phone. */
  steps?: readonly string[]
  cta: string
  onCta: () => void
  note?: string
}

/** In place of the grid: why there is none, and what to do about it. Texts come translated. */
export const PickerEmptyState = ({ icon, title, body, steps = [], cta, onCta, note }: Props) => (
  <div className={styles.empty}>
    <Icon name={icon} size={40} full />
    <h2 className={styles.title}>{title}</h2>
    <p className={styles.body}>{body}</p>
    {steps.length > 0 && (
      <p className={styles.steps}>
        {steps.map((step, at) => (
          <Fragment key={step}>
            {at > 0 && ' › '}
            <span>{step}</span>
          </Fragment>
        ))}
      </p>
    )}
    <Button kind="primary" size="tall" onClick={onCta}>
      {cta}
    </Button>
    {note && <p className={styles.note}>{note}</p>}
  </div>
)
