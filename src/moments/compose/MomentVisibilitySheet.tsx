/*
 * Offers the visibilities of a post as a list of choices. Those that need no people finish at
 * once; include and exclude open MomentAudiencePicker over the sheet and finish only when that is
 * done. Both ways meet in finish, which closes the sheet and reports visibility and audience
 * together.
 */
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import type { IconName } from '#ui/icons/iconPaths.ts'
import { type Close, Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import {
  emptyAudience,
  type MomentAudience,
  type MomentVisibility,
  momentVisibilities,
} from '../records/audience.ts'
import { visibilityTexts } from '../records/labels.ts'
import { MomentAudiencePicker } from './MomentAudiencePicker.tsx'
import styles from './MomentVisibilitySheet.module.css'
import { useVisibilityTexts } from './useAudience.ts'

/**
 * The Record type demands an icon for each visibility, so a new one without an entry here doesn't
 * compile.
 */
const icons: Record<MomentVisibility, IconName> = {
  friends: 'users',
  private: 'ban',
  include: 'check',
  exclude: 'eraser',
}

interface Props {
  value: MomentVisibility
  audience: MomentAudience
  /** It comes back by itself. */
  unasked?: boolean | undefined
  onClose: Close
  onDone: (visibility: MomentVisibility, audience: MomentAudience) => void
}

/** Chooses who can see a post. */
export function MomentVisibilitySheet({ value, audience, unasked = false, onClose, onDone }: Props) {
  const tr = useTr()
  const { summaryOf } = useVisibilityTexts()
  // Holds the mode being picked. The picker starts with the present audience only if that mode is
  // also the current value: going from include to exclude starts with nobody ticked, since the
  // same people would mean the opposite.
  const picking = useOver<'include' | 'exclude'>()
  // onClose goes first, so that the sheet is closed when onDone starts its work. usePostUses
  // reopens it after a change that wasn't taken only if nothing is open.
  const finish = (visibility: MomentVisibility, audience: MomentAudience) => {
    onClose()
    onDone(visibility, audience)
  }
  const choose = (visibility: MomentVisibility) => {
    // Nothing has changed yet at this point: cancelling the picker leads back to this sheet with
    // the old value.
    if (visibility === 'include' || visibility === 'exclude') picking.open(visibility)
    else finish(visibility, emptyAudience)
  }
  return (
    <>
      <Sheet title={tr('谁可以看')} close={onClose} unasked={unasked}>
        <div className={styles.choices}>
          {momentVisibilities.map((visibility) => {
            const { hint, label } = visibilityTexts[visibility]
            const isCurrent = visibility === value
            // False for the other choices, which show their general hint. An empty summary falls
            // back to the hint too.
            const summary = isCurrent && summaryOf(audience)
            const leadsOn = visibility === 'include' || visibility === 'exclude'
            return (
              <button
                key={visibility}
                type="button"
                className={styles.choice}
                aria-pressed={isCurrent}
                onClick={() => choose(visibility)}
              >
                <Icon name={icons[visibility]} size={20} full />
                <span className={styles.words}>
                  {tr(label)}
                  <small className={styles.hint}>{summary || tr(hint)}</small>
                </span>
                {isCurrent ? (
                  <span className={styles.current}>
                    <Icon name="check" size={14} />
                  </span>
                ) : (
                  leadsOn && <Icon name="chevronRight" size={16} />
                )}
              </button>
            )
          })}
        </div>
      </Sheet>
      <Opened over={picking}>
        {(mode, close) => (
          <MomentAudiencePicker
            mode={mode}
            initial={mode === value ? audience : emptyAudience}
            onCancel={close}
            onDone={(picked) => finish(mode, picked)}
          />
        )}
      </Opened>
    </>
  )
}
