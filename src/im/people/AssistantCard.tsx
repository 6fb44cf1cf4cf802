/*
 * Shows the sheet of one computer's assistant: its face and name, whether it is online, and the
 * settings of its model. All of it hangs on the device, which is looked up among the assistant
 * hosts and may not be found there.
 */
import { AssistantModelSettings } from '#hosts/assistants/AssistantModelSettings.tsx'
import { useAssistantHosts } from '#hosts/assistants/useAssistantHosts.ts'
import { useTr } from '#i18n/locale.ts'
import { AssistantAvatar } from '#people/faces/colleagues/AgentAvatar.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Status } from '#ui/kit/Dot.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { AgentBadge } from '../chat/AgentBadge.tsx'
import { useIm } from '../Im.ts'
import styles from './aiCards.module.css'
import { useAssistantLook } from './useAssistantLook.ts'

interface Props {
  /** Whose assistant it is. */
  device: string
  /** Leads to the chat with it, for whoever isn't there yet. */
  onMessage?: () => void
  onClose: Close
}

/** The assistant of a computer, and the model with which it answers. */
export function AssistantCard({ device, onClose, onMessage }: Props) {
  const tr = useTr()
  const { ctl } = useIm()
  const host = useAssistantHosts(ctl).find((one) => one.device === device)
  // An empty name falls back to the device just like a missing host: for the device mac-1 without
  // a name this gives 助理 · mac-1.
  const name = `${tr('助理')} · ${host?.name || device}`
  // The comparison turns a host that wasn't found into offline instead of undefined.
  const isOnline = host?.online === true
  // The key on AssistantModelSettings makes React build it anew for another device, so no state of
  // the previous one stays behind. useAssistantLook may be called inside the markup because this
  // part is drawn on each render.
  return (
    <Sheet title={tr('助理资料')} close={onClose}>
      <div className={styles.card}>
        <header className={styles.who}>
          <AssistantAvatar name={name} avatar={useAssistantLook(device).avatar} size={56} />
          <div className={styles.words}>
            <h3 className={styles.name}>
              <bdi>{name}</bdi>
              <AgentBadge assistant />
            </h3>
            <Status on={isOnline}>{tr(isOnline ? '在线' : '离线')}</Status>
          </div>
        </header>
        {onMessage && (
          <Button kind="primary" size="tall" wide onClick={onMessage}>
            {tr('发消息')}
          </Button>
        )}
        <AssistantModelSettings key={device} ctl={ctl} device={device} isOnline={isOnline} />
      </div>
    </Sheet>
  )
}
