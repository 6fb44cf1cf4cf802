import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { cloudBindingKey } from '#shared/hosts/hostScope.ts'
import { whileThere } from '../whileThere.ts'
import { hasCloudKnowledge } from './knowledgeHosts.ts'

/** One command about the knowledge bases of a computer. */
export type KnowledgeCommand = (method: string, params?: object, timeoutMs?: number) => Promise<unknown>

export type KnowledgeController = Pick<
  MultiNodeController,
  | 'account'
  | 'changes'
  | 'codeScope'
  | 'command'
  | 'hosts'
  | 'httpAuth'
  | 'moduleHosts'
  | 'moduleIdentity'
  | 'reachOf'
  | 'username'
>

/**
 * The way to the knowledge bases of one computer or cloud assistant. It neither asks nor answers once somebody else
 * has signed in or the assistant was replaced.
 */
export function knowledgeBaseScope(ctl: KnowledgeController, host: string): KnowledgeCommand {
  const isSame = sameSignIn(ctl)
  const checkSignIn = () => {
    if (!isSame()) throw new Error('设备连接已变化，请重试。')
  }
  if (!isCloudHostId(host)) {
    const check = () => {
      checkSignIn()
      if (!ctl.hosts.some(({ device, online }) => online && device === host))
        throw new Error('请先连接一台电脑')
    }
    return async (method, params = {}, timeoutMs) => {
      check()
      const result = await whileThere(ctl, host, ctl.command(method, params, timeoutMs, host))
      check()
      return result
    }
  }

  const first = ctl.moduleIdentity(host)
  const identityNow = () => {
    checkSignIn()
    const row = ctl.moduleHosts.find(({ device, online }) => online && device === host)
    const identity = row && ctl.moduleIdentity(host)
    if (!identity) throw new Error('云 Nimbra 暂时不可用，请重新连接后重试。')
    if (!hasCloudKnowledge(row)) throw new Error('请升级云 Nimbra 以管理知识库。')
    if (first && cloudBindingKey(identity) !== cloudBindingKey(first))
      throw new Error('云 Nimbra 环境已更换，请重试')
    return identity
  }
  return async (method, params = {}, timeoutMs) => {
    const scope = ctl.codeScope(identityNow())
    const answer = scope.command(method, { ...params, world: 'code' }, timeoutMs, host)
    const result = await whileThere(scope, host, answer)
    identityNow()
    if (!scope.boundCloudCurrent) throw new Error('云 Nimbra 环境已更换，请重试')
    return result
  }
}
