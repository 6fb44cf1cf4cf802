import { useEffect } from 'react'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'

/** What the account has left, or had when the phone last heard of it; nothing while nobody knows. */
export function useBalance(ctl: MultiNodeController): number | undefined {
  const account = useController(ctl, accountKeyOf)
  const told = useController(ctl, ({ balance, isBalanceKnown }) => (isBalanceKnown ? balance : undefined))
  useEffect(() => {
    if (told !== undefined) writeImAux(account, 'balance', told)
  }, [account, told])
  if (told !== undefined) return told
  const kept = readImAux(account, 'balance')
  return typeof kept === 'number' ? kept : undefined
}
