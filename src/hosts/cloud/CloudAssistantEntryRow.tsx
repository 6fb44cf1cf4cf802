import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useCloudEntry } from './useCloudEntry.tsx'

interface Props {
  ctl: MultiNodeController
  /** Opens the last conversation with one that can't be reached. */
  onOpen: (host: HostRow) => void
}

/** Below the assistants on the user's computers: the one in the cloud, or the way to one. */
export function CloudAssistantEntryRow({ ctl, onOpen }: Props) {
  const tr = useTr()
  const entry = useCloudEntry(ctl, onOpen)
  if (!entry) return null
  const { isThere, last, refusal, workspace } = entry
  const note = workspace
    ? '随时继续你的任务'
    : last
      ? '上次对话 · 只读预览'
      : refusal || '电脑离线，助理也能继续工作'
  return (
    <>
      <Section>
        <Card>
          <Row
            icon="globe"
            title={tr(isThere ? '我的云 Nimbra' : '领取我的云 Nimbra')}
            note={tr(note)}
            onClick={entry.open}
          />
        </Card>
      </Section>
      {entry.sheet}
    </>
  )
}
