import { readErrorShape } from '../errors.ts'
import type { MultiNodeController } from '../multiNodeController.ts'
import { requestLanguage } from './requestLanguage.ts'
import { accountRequest } from './requests.ts'
import { sameSignIn } from './signIn.ts'

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'username'>

/**
 * Asks the relay's HTTP API for a record. It fails with a text for the user, also when somebody else has signed in
 * before the answer came.
 */
export async function guardedJsonRequest(
  ctl: Ctl,
  method: 'GET' | 'POST',
  path: string,
  body?: object,
): Promise<Record<string, unknown>> {
  const { tr } = requestLanguage()
  if (!ctl.httpAuth()) throw new Error(tr('登录后才能做这件事'))
  const isSame = sameSignIn(ctl)
  const reply = await accountRequest(ctl, method, path, body)
  if (!isSame()) throw new Error(tr('账号或连接节点已变化，请重新打开。'))
  if (reply.ok) return reply.body
  if (!reply.body) throw new Error(reply.error)
  throw new Error(readErrorShape(reply.body).message ?? `${tr('操作失败')} (${reply.status})`)
}
