/*
 * Shows the tables, documents and files of a group, one part at a time. The header is built here
 * and handed to the chosen screen as `head`; the screen hands its actions back through
 * `bindActions`, and the two header buttons call them.
 */
import { type ComponentType, type ReactNode, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { CloudDocsScreen, CloudTablesScreen } from '#drive/lists/CloudListScreen.tsx'
import type { CloudScreenActions } from '#drive/lists/CloudScreenActions.ts'
import { CloudDriveScreen } from '#drive/screen/CloudDriveScreen.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { ChatDetailPage } from '#ui/panes/ChatDetailPage.tsx'
import { useGroupNotes } from '../../data/chats/useGroupNotes.ts'
import { useIm } from '../../Im.ts'
import { useChatTitle } from '../../useChatTitle.ts'
import { useConv, useConversation } from '../ChatContext.ts'
import type { ChatPageProps } from '../layers/ChatPages.tsx'
import styles from './group.module.css'

/**
 * The three screens take turns in one place, so each has to accept these same props.
 */
interface ScreenProps {
  ctl: MultiNodeController
  conv: string
  head: ReactNode
  /**
   * Null takes the actions away, which disables both header buttons.
   */
  bindActions: (actions: CloudScreenActions | null) => void
}

interface Part {
  label: string
  attach: string
  create: string
  Screen: ComponentType<ScreenProps>
}

/**
 * A new entry here becomes a new segment, in the order written. `satisfies` checks the entries but
 * keeps their exact keys, from which `PartName` is drawn.
 */
const parts = {
  tables: { label: '群表格', attach: '挂载已有表格', create: '新建表格', Screen: CloudTablesScreen },
  docs: { label: '群文档', attach: '挂载已有文档', create: '新建文档', Screen: CloudDocsScreen },
  drive: { label: '群文件', attach: '从云盘分享到群', create: '上传', Screen: CloudDriveScreen },
} as const satisfies Record<string, Part>

type PartName = keyof typeof parts

const partNames = Object.keys(parts) as PartName[]

/** The tables, documents and files that a group has in common. */
export function GroupCloudPage({ onBack }: ChatPageProps<'cloud'>) {
  const tr = useTr()
  const { ctl } = useIm()
  const conv = useConv()
  // Either may be missing; the filter in the header then leaves no lone separator.
  const group = [useChatTitle(conv, useConversation()), useGroupNotes(ctl).get(conv)]
  const [part, setPart] = useState<PartName>('tables')
  // React keeps this setter the same between renders, so a screen's effect that depends on
  // `bindActions` doesn't run again for it.
  const [actions, setActions] = useState<CloudScreenActions | null>(null)
  const choice = useRef<HTMLDivElement>(null)
  // Each part has a header of its own, and whoever goes by keys goes on from the choice.
  const choose = (chosen: PartName) => {
    // Renders the new screen with its header at once. Without that, the next line would find the
    // old header's choice, and the focus would be lost when it goes.
    flushSync(() => setPart(chosen))
    choice.current?.querySelector<HTMLElement>(':checked')?.focus({ preventScroll: true })
  }
  const { attach, create, Screen } = parts[part]
  const title = tr('文档 / 表格 / 云盘')
  const head = (
    <PageHeader
      title={title}
      note={group.filter(Boolean).join(' · ')}
      onBack={onBack}
      actions={
        <>
          <IconButton
            icon="paperclip"
            label={tr(attach)}
            disabled={!actions}
            onClick={() => actions?.toggleAttach()}
          />
          <IconButton
            icon="plus"
            label={tr(create)}
            disabled={!actions}
            data-once
            onClick={() => actions?.create()}
          />
        </>
      }
    >
      <div ref={choice} className={styles.parts}>
        <Segments
          label={title}
          options={partNames.map((value) => ({ value, label: tr(parts[value].label) }))}
          value={part}
          onChange={choose}
        />
      </div>
    </PageHeader>
  )
  // The key makes React mount each part afresh, header included, so no state passes from one part
  // to the next.
  return (
    <ChatDetailPage title={title}>
      <Screen key={part} ctl={ctl} conv={conv} head={head} bindActions={setActions} />
    </ChatDetailPage>
  )
}
