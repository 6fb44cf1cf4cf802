/*
 * Ties one controller to the app around it: foreground and background, network changes, the watch,
 * reading aloud and the background service. Independent effects subscribe and hand React their
 * clean-up, so a new controller gets subscriptions of its own. The session's status decides
 * separately whether the background service runs.
 */
import { useEffect } from 'react'
import { resumeCallSaves } from '#calls/save/resumeCallSaves.ts'
import { onAppActiveChange } from '#platform/appLifecycle.ts'
import { network } from '#platform/network.ts'
import {
  setAppForeground,
  startBackgroundService,
  stopBackgroundService,
} from '#platform/plugins/backgroundService.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { onLineBack } from '#relay/onLineBack.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { useController } from '#relay/useController.ts'
import { lineBack } from '#shared/lineBack.ts'
import { installIframeFocusBridge } from '#ui/keyboard/nativeKeyboard.ts'
import { bindReadAloud } from '#voice/speech/speaker.ts'
import { backgroundSetup } from '../notifications/BackgroundSetup.ts'
import { useWatch } from '../watch/useWatch.ts'
import type { SessionFacts } from './sessionView.ts'

/** Installs what a session needs beyond its page: foreground, background and pages within the page. */
export function useAppMachinery(
  ctl: MultiNodeController,
  { status, isRenewing }: Pick<SessionFacts, 'status' | 'isRenewing'>,
) {
  useEffect(() => installIframeFocusBridge(), [])
  useEffect(() => bindReadAloud(ctl), [ctl])
  useWatch(ctl, status)
  useEffect(
    () =>
      onAppActiveChange((active) => {
        void setAppForeground(active)
        // Going to the background only informs the service. Runs are rearmed, the link is renewed
        // and call saves are resumed on the way back.
        if (!active) return
        ctl.rearmRuns()
        ctl.reconnect()
        void resumeCallSaves(ctl)
      }),
    [ctl],
  )
  useEffect(() => network.onChange(() => ctl.reconnect(network.isDown())), [ctl])
  useEffect(() => onLineBack(ctl, () => lineBack.tell()), [ctl])
  const connected = isLinked(status)
  // While connecting, or disconnected during a renewal, neither flag holds and the service is left
  // as it is.
  const ended = (status === 'disconnected' && !isRenewing) || status === 'denied'
  useEffect(() => {
    if (connected) void startBackgroundService()
    else if (ended) void stopBackgroundService()
  }, [connected, ended])
  // The address names the token, which is renewed when the line comes up, at most hourly.
  const address = useController(ctl, (ctl) => ctl.backgroundSocketUrl())
  // The address serves only as a trigger here: a renewed token changes it, and `connect` runs
  // again with the same controller.
  useEffect(() => {
    if (connected && address) backgroundSetup.connect(ctl)
  }, [ctl, connected, address])
}
