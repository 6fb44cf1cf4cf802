import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import styles from './CloudAssistantStart.module.css'
import { useCloudEntry } from './useCloudEntry.tsx'

interface Props {
  ctl: MultiNodeController
  onOpen: (host: HostRow) => void
  /** Leads to where one reads how a computer is connected. */
  onConnect: () => void
  /** Stands here where there are no assistants in the cloud. */
  otherwise: ReactNode
}

/** What somebody without a computer finds in the place of their assistants. */
export function CloudAssistantStart({ ctl, onOpen, onConnect, otherwise }: Props) {
  const tr = useTr()
  const entry = useCloudEntry(ctl, onOpen)
  if (!entry) return otherwise
  const { isThere, refusal } = entry
  return (
    <div className={styles.start}>
      <Icon name="globe" size={40} full />
      <h2>{tr(isThere ? '你的云 Nimbra，随时继续' : '你的 Nimbra，可以从云端开始')}</h2>
      <p>{tr('不用连接电脑，也能拥有自己的助理工作空间。')}</p>
      {!isThere && refusal && <Notice tone="warning">{tr(refusal)}</Notice>}
      <Button kind="primary" size="tall" wide disabled={!isThere && Boolean(refusal)} onClick={entry.open}>
        {tr(isThere ? '进入我的云 Nimbra' : '领取我的云 Nimbra')}
      </Button>
      <Button kind="text" onClick={onConnect}>
        {tr('连接我的电脑')}
      </Button>
      {entry.sheet}
    </div>
  )
}
