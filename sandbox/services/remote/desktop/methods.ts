/*
 * Answers all remote desktop methods with one function, which passes name and parameters to the
 * computer's desktop and notes faults under its account.
 */
import type { Call, Methods } from '../../../computer/method.ts'
import { remoteDesktopMethodNames, remoteDesktopOf } from './RemoteDesktop.ts'

const answer = ({ computer, method, params, sandbox }: Call) =>
  remoteDesktopOf(computer).answer(method, params, (what) =>
    sandbox.faults.note('remote desktop', what, computer.account.name),
  )

export const remoteDesktopMethods: Methods = Object.fromEntries(
  remoteDesktopMethodNames.map((name) => [name, answer]),
)
