import { type ReactNode, useEffect, useState } from 'react'
import { fetchAhead } from '#platform/builtModules.ts'
import { systemClock } from '#platform/clock.ts'
import { watchKeyValue } from '#platform/keyValue.ts'
import { hasLocks } from '#platform/locks.ts'
import { stopCallService } from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { FetchedOnce } from '#shared/onFirstUse.ts'
import { Opened } from '#ui/layers/Over.tsx'
import { onDemand } from '#ui/onDemand.tsx'
import { FetchedScreen, useFetched } from '#ui/panes/Fetched.tsx'
import { useStore } from '#ui/useStore.ts'
import { CurrentCall } from './CurrentCall.ts'
import { VoiceCallContext } from './voiceCall.ts'

const loadSession = async () => (await import('./session/VoiceCallSession.tsx')).VoiceCallSession
const VoiceCallSession = onDemand(loadSession)
/** Nobody waits for the code of a call who has been in the app for a moment. */
const sessionAheadMs = 10_000
const saveSheet = new FetchedScreen(
  async () => (await import('../save/sheet/CallSaveSheet.tsx')).CallSaveSheet,
)
const saveQueue = new FetchedOnce(async () => (await import('../save/CallSaveQueue.ts')).callSaveQueue)

interface Props {
  ctl: MultiNodeController
  children: ReactNode
}

/** Gives every screen below it `useVoiceCall`, and draws the call over them. */
export function MobileVoiceCallProvider({ ctl, children }: Props) {
  const [call, setCall] = useState(() => new CurrentCall(ctl))
  // Whoever signs in anew has no part in the call of the one before.
  if (call.ctl !== ctl) setCall(new CurrentCall(ctl))
  const { minimized, isAsked } = useStore(call)
  const current = useStore(call.call, ({ now }) => now?.what)
  useEffect(() => resumeSaves(ctl), [ctl])
  useEffect(() => systemClock.after(sessionAheadMs, () => void fetchAhead(loadSession).catch(() => {})), [])
  return (
    <VoiceCallContext
      value={{
        start: (dial) => void call.start(dial),
        restore: call.restore,
        minimize: call.minimize,
        asks: call.asks,
        active: current !== undefined,
        current,
      }}
    >
      {children}
      <Opened over={call.call}>
        {(dial, close) => (
          <VoiceCallSession
            {...dial}
            ctl={ctl}
            minimized={minimized}
            isAsked={isAsked}
            onEarChange={call.heardAtEar}
            onMinimize={call.minimize}
            onRestore={call.restore}
            onEnd={call.ended}
            onClose={close}
          />
        )}
      </Opened>
      <CallSaves ctl={ctl} />
    </VoiceCallContext>
  )
}

/** Calls of one account; with another one everything below it begins anew. */
export function VoiceCallProviderRoot({ accountKey, ...props }: Props & { accountKey: string }) {
  // The phone may still keep the microphone for a call whose page is gone.
  useEffect(() => void stopCallService('page-load'), [])
  return <MobileVoiceCallProvider key={accountKey} {...props} />
}

function CallSaves({ ctl }: { ctl: MultiNodeController }) {
  const { Screen } = useFetched(saveSheet)
  return Screen && <Screen ctl={ctl} />
}

/** Records of earlier calls go on to their computers, now and each time that a line is back or a window closes. */
function resumeSaves(ctl: MultiNodeController) {
  let isOver = false
  const resume = async () => {
    await saveQueue.prepare()
    if (!isOver) await saveQueue.snapshot().value?.resumeAll(ctl)
  }
  const stops = [
    ctl.onLinkRestored(() => void resume()),
    // Without locks nobody knows whether another window is still there.
    hasLocks ? watchKeyValue((key) => saveQueue.snapshot().value?.othersWrote(key)) : () => {},
  ]
  void resume()
  return () => {
    isOver = true
    for (const stop of stops) stop()
  }
}
