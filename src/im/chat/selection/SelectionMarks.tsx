import { useTr } from '#i18n/locale.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { useStore } from '#ui/useStore.ts'
import { useVisit } from '../ChatContext.ts'
import { isSelectable } from '../message/isSelectable.ts'
import styles from './SelectionBars.module.css'
import { SelectToHereButton } from './SelectToHereButton.tsx'

/** The circle before a message while some are chosen. A tap on the message itself is heard by the thread. */
export function SelectionCircle({ message, isOn }: { message: ImMessage; isOn: boolean }) {
  const tr = useTr()
  const { selection } = useVisit()
  const isBusy = useStore(selection, ({ deleted }) => deleted !== undefined)
  return (
    // biome-ignore lint/a11y/useSemanticElements: the whole message is its target
    <button
      type="button"
      role="checkbox"
      aria-checked={isOn}
      aria-label={`${tr('选择消息')} ${message.seq}`}
      className={styles.circle}
      disabled={isBusy || !isSelectable(message)}
    >
      {isOn && <Icon name="check" size={14} />}
    </button>
  )
}

/** What the line under a message says of the range. */
export function SelectionRangeMark({ seq }: { seq: number }) {
  const tr = useTr()
  const { selectToHere, selection } = useVisit()
  const isAnchor = useStore(selection, ({ anchor }) => anchor === seq)
  const isTarget = useStore(selectToHere, (view) => view.seq === seq && !view.floating)
  return (
    <>
      {isAnchor && <Tag tone="ai">{tr('起点')}</Tag>}
      {isTarget && <SelectToHereButton seq={seq} />}
    </>
  )
}
