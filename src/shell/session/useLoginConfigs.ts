/*
 * Fetches sign-in configurations once a relay is linked, records what they say about client hints,
 * and returns the current relay's one. Two refs remember what was asked across renders, so the
 * effect can run at every change of status without repeating a request that succeeded or is still
 * pending.
 */
import { useEffect, useRef, useState } from 'react'
import { normalizeRelayUrl } from '#relay/http/addresses.ts'
import { clientHintsAccepted, recordClientHintsDecision } from '#relay/http/clientHints.ts'
import { fetchLoginConfig, type LoginConfigResult } from '#relay/http/loginConfig.ts'
import { relayNodes } from '#relay/http/relayNodes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'

/** Asks the connected relay, and once every other region, what signing in there needs. */
export function useLoginConfigs(ctl: MultiNodeController, status: string) {
  const [config, setConfig] = useState<LoginConfigResult>()
  const asked = useRef(new Set<string>())
  const askedBase = useRef<string>(undefined)
  const connected = isLinked(status)

  useEffect(() => {
    const base = ctl.httpAuth()?.base
    if (!connected || !base) return
    const current = normalizeRelayUrl(base)
    for (const { ws } of relayNodes) {
      const url = normalizeRelayUrl(ws)
      if (url === current || asked.current.has(url) || clientHintsAccepted(url)) continue
      // Noted before the reply, so that another run in the meantime doesn't ask again. An
      // unavailable relay is taken out and gets its next chance when the effect next runs.
      asked.current.add(url)
      void fetchLoginConfig(url).then((reply) => {
        if (reply.source === 'unavailable') asked.current.delete(url)
        else recordClientHintsDecision(ctl, url, reply)
      })
    }
    if (askedBase.current === current) return
    askedBase.current = current
    void fetchLoginConfig(current).then((reply) => {
      // The user may have moved to another relay while this was pending, and a late reply must not
      // replace that one's configuration.
      if (askedBase.current !== current) return
      if (reply.source === 'unavailable') askedBase.current = undefined
      else {
        recordClientHintsDecision(ctl, current, reply)
        setConfig(reply)
      }
    })
  }, [ctl, connected, status])
  return config
}
