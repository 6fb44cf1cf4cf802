import { readErrorShape } from '../errors.ts'
import { requestLanguage } from './requestLanguage.ts'
import { type LateController, signedInTo } from './SignedIn.ts'

/**
 * Asks the relay's HTTP API for whoever goes on with the record only: it fails with a text for the user, also when
 * somebody else has signed in before the answer came. A refusal's `status` goes with its text.
 */
export async function guardedJsonRequest(
  ctl: LateController,
  method: 'GET' | 'POST',
  path: string,
  body?: object,
): Promise<Record<string, unknown>> {
  const { tr } = requestLanguage()
  if (!ctl.httpAuth()) throw new Error(tr('登录后才能做这件事'))
  const reply = await signedInTo(ctl).ask(method, path, { as: 'account', body })
  if (!reply) throw new Error(tr('账号或连接节点已变化，请重新打开。'))
  if (reply.ok) return reply.ok
  if (!reply.body) throw new Error(reply.error)
  const { message = `${tr('操作失败')} (${reply.status})` } = readErrorShape(reply.body)
  throw Object.assign(new Error(message), { status: reply.status })
}
