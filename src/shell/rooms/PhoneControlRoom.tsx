import { AgentChatScreen } from '#agent/chat/AgentChatScreen.tsx'
import { PhoneControlScreen } from '#remote/phone/PhoneControlScreen.tsx'
import type { RoomProps } from './screens.ts'

/** The phones that computers operate, with the conversations about them. */
export const PhoneControlRoom = ({ ctl, place, onBack }: RoomProps<'phoneControl'>) => (
  <PhoneControlScreen
    key={JSON.stringify([place.host, place.sessionId])}
    ctl={ctl}
    initial={place}
    onBack={onBack}
    renderChat={({ host, sessionId }, close) => (
      <AgentChatScreen ctl={ctl} host={host} id={sessionId} world="workspace" onBack={close} />
    )}
  />
)
