/*
 * Shows the interpreter as a room of its own, over a client that lives as long as the component is
 * mounted, and leaves closing to `onBack`.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { hasRoom } from '#ui/rooms.ts'
import { InterpreterScreen } from '#voice/interpret/screen/InterpreterScreen.tsx'
import { createInterpreterClient } from '#voice/interpret/service/InterpreterClient.ts'
import { startInterpreterMic } from './startInterpreterMic.ts'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** The app's own interpreter. */
export function InterpreterRoom({ ctl, onBack }: Props) {
  const tr = useTr()
  // The initializer runs once per mount; a client made in the body would be a new one at every
  // drawing.
  const [client] = useState(() => createInterpreterClient(ctl, startInterpreterMic))
  const closeLabel = hasRoom('miniapps') ? tr('返回小程序') : tr('返回')
  return <InterpreterScreen host={client} closeLabel={closeLabel} onClose={onBack} />
}
