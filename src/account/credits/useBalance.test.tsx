/*
 * Mounts the balance display twice in a real browser page, to check what stands there before the
 * relay has told a balance and after it has told one.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { Changes } from '#relay/changes.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useBalance } from './useBalance.ts'
import { WalletBalanceNumber } from './WalletBalanceNumber.tsx'

const Wallet = ({ ctl }: { ctl: object }) => (
  <output>
    <WalletBalanceNumber balance={useBalance(ctl as MultiNodeController)} scope="mine" />
  </output>
)

test('nobody reads a zero that nobody knows: the last figure stands there, if there is one', async () => {
  localStorage.clear()
  // The balance of 0 comes with isBalanceKnown false, so a dash must show and not a zero.
  const signedIn = { changes: new Changes(), account: '', username: 'mia', balance: 0, isBalanceKnown: false }
  const first = await render(<Wallet ctl={signedIn} />)
  await expect.element(page.getByRole('status').first()).toHaveTextContent(/^–/)
  Object.assign(signedIn, { balance: 1200, isBalanceKnown: true })
  signedIn.changes.tell()
  await expect.element(page.getByText('1,200')).toBeVisible()
  await first.unmount()

  // Here the balance is unknown again, so 1,200 can only come from what the first mount kept under
  // the same account.
  await render(<Wallet ctl={{ ...signedIn, balance: 0, isBalanceKnown: false }} />)
  await expect.element(page.getByText('1,200')).toBeVisible()
})
