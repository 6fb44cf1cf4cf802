import { useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { modelTierLabel, modelTierOf } from '#shared/models/tiers.ts'
import { Row } from '#ui/kit/Row.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { sheetSearchThreshold } from '#ui/sheets/SelectSheet.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import type { ModelOption } from '../session/ModelChoice.ts'
import styles from './sheets.module.css'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  /** Whose assistant it is. */
  hostName: string
  close: () => void
}

/** The model with which the assistant answers from the next message on. */
export function ModelSheet({ ctl, chat, hostName, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const [query, setQuery] = useState('')
  const { options, currentKey, ghost, title, scope } = useController(ctl, () =>
    chat.models.describe(hostName),
  )
  const wanted = query.trim().toLowerCase()
  const tierOf = ({ hosted }: ModelOption) =>
    hosted?.group && modelTierLabel(modelTierOf(hosted.group, hosted.id), locale)
  const matches = (option: ModelOption) =>
    [option.label, option.searchText, tierOf(option)].some((text) => text?.toLowerCase().includes(wanted))
  return (
    <Sheet title={tr('选择模型')} close={close}>
      <p className={styles.note}>
        {scope} · {tr('选中即保存，下一条消息起生效')}
      </p>
      {options.length > sheetSearchThreshold && (
        <SearchField value={query} onChange={setQuery} placeholder={tr('搜索模型、分组')} />
      )}
      {!options.some(({ hosted }) => hosted?.group) && <p className={styles.head}>{title}</p>}
      <div className={styles.rows}>
        {ghost && !wanted && (
          <Row
            title={ghost.label}
            note={ghost.note}
            value={ghost.badge && <Tag tone="warn">{ghost.badge}</Tag>}
          />
        )}
        {options.filter(matches).map((option) => (
          <Row
            key={option.key}
            title={option.label}
            note={option.detail ?? tierOf(option)}
            selected={option.key === currentKey}
            onClick={() => {
              close()
              void chat.models.choose(option.key)
            }}
          />
        ))}
      </div>
    </Sheet>
  )
}
