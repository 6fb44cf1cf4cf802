import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { cloudInstanceFor } from './CloudInstance.ts'
import { CloudState } from './CloudState.tsx'
import { cloudClaimNotice } from './cloudTexts.ts'

interface Props {
  ctl: MultiNodeController
  /** Nothing else is there to begin with. */
  isAlone: boolean
  /** Opens the last conversation with one that can't be reached. */
  onOpen: (host: HostRow) => void
}

/** The way to an assistant in the cloud for an account that has none among its hosts yet. */
export function CloudAssistantEntryRow({ ctl, isAlone, onOpen }: Props) {
  const tr = useTr()
  const instance = useController(ctl, cloudInstanceFor)
  const { workspace, last, config, isLoaded } = useStore(instance)
  const [isOpen, setOpen] = useState(false)
  if (!isLoaded || (!workspace && !last && !config)) return null
  const isThere = workspace !== undefined || last !== undefined
  const note = workspace
    ? '随时继续你的任务'
    : last
      ? '上次对话 · 只读预览'
      : (config && cloudClaimNotice(config)) || '电脑离线，助理也能继续工作'
  return (
    <>
      <Section>
        <Card>
          <Row
            icon="globe"
            title={tr(isThere ? '我的云 Nimbra' : '领取我的云 Nimbra')}
            note={tr(isAlone && !isThere ? '不用连接电脑，也能拥有自己的助理工作空间。' : note)}
            onClick={() => {
              if (last) onOpen({ device: last.hostDeviceId, name: tr('云 Nimbra'), online: false })
              else setOpen(true)
            }}
          />
        </Card>
      </Section>
      {isOpen && (
        <Sheet title={tr('我的云 Nimbra')} close={() => setOpen(false)}>
          <CloudState instance={instance} />
        </Sheet>
      )}
    </>
  )
}
