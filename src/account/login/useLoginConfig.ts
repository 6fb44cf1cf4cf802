import { useEffect, useState, useSyncExternalStore } from 'react'
import type { LoginConfigResult } from '#relay/http/loginConfig.ts'
import { clearLegacyLoginKeys } from '#shared/account/legacyLoginKeys.ts'
import { defaultSignInConfig } from '#shared/account/loginConfig.ts'
import { LoginConfigLoader } from './LoginConfigLoader.ts'

/** What the sign-in screen works from; the default until the relay has answered. */
export function useLoginConfig(relayUrl: string) {
  const [loader] = useState(() => {
    clearLegacyLoginKeys()
    return new LoginConfigLoader()
  })
  const state = useSyncExternalStore(loader.subscribe, loader.snapshot)
  useEffect(() => void loader.open(relayUrl), [loader, relayUrl])

  const ready = state.ready && state.url === relayUrl
  const config: LoginConfigResult = ready ? state.config : defaultSignInConfig
  return { config, ready, reload: loader.reload, loader }
}
