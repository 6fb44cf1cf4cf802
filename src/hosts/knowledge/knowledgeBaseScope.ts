import { UnconfirmedError } from '#relay/errors.ts'
import { type ComputerController, computerOf } from '#relay/hosts/computerOf.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { hasCloudKnowledge } from './knowledgeHosts.ts'

/** One command about the knowledge bases of a computer. */
export type KnowledgeCommand = (method: string, params?: object, timeoutMs?: number) => Promise<unknown>

export type KnowledgeController = ComputerController & Pick<MultiNodeController, 'hosts' | 'moduleHosts'>

/**
 * The way to the knowledge bases of one computer or cloud assistant. It neither asks nor answers once somebody else
 * has signed in or the assistant was replaced.
 */
export function knowledgeBaseScope(ctl: KnowledgeController, host: string): KnowledgeCommand {
  const computer = computerOf(ctl, host, 'code')
  const isSame = sameSignIn(ctl)
  const checkOwner = () => {
    if (!isSame()) throw new UnconfirmedError('设备连接已变化，请重试。')
    if (!computer.isCurrent()) throw new UnconfirmedError('云 Nimbra 环境已更换，请重试')
  }
  return async (method, params = {}, timeoutMs) => {
    checkOwner()
    const trouble = troubleOf(ctl, host)
    if (trouble) throw new Error(trouble)
    const answer = await computer.command(method, params, timeoutMs)
    checkOwner()
    return answer
  }
}

/** Why it can't be asked now. */
function troubleOf(ctl: KnowledgeController, host: string) {
  const isIt = ({ device, online }: { device: string; online: boolean }) => online && device === host
  if (!isCloudHostId(host)) return ctl.hosts.some(isIt) ? undefined : '请先连接一台电脑'
  const row = ctl.moduleHosts.find(isIt)
  if (!row || !ctl.moduleIdentity(host)) return '云 Nimbra 暂时不可用，请重新连接后重试。'
  return hasCloudKnowledge(row) ? undefined : '请升级云 Nimbra 以管理知识库。'
}
