/*
 * Asks the relay for the user's nickname once connected, and again after a reconnect or for
 * another controller. A name already received stays while disconnected.
 */
import { useEffect, useState } from 'react'
import { accountRequest } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** The name that others see; empty until the relay has told it. */
export function useNickname(ctl: MultiNodeController, connected: boolean) {
  const [nickname, setNickname] = useState('')
  useEffect(() => {
    if (!connected) return
    // Cleared by the cleanup, so a late reply can't overwrite the name for a newer controller.
    let wanted = true
    void accountRequest(ctl, 'GET', '/app/im/me').then((reply) => {
      if (wanted && reply.ok && typeof reply.body.nickname === 'string') setNickname(reply.body.nickname)
    })
    return () => {
      wanted = false
    }
  }, [ctl, connected])
  return nickname
}
