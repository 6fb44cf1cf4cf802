import type { AssistanceState, RemoteAssistanceSession } from './assistanceRecord.ts'

const labels: Record<AssistanceState, string> = {
  pending: '等待接受',
  accepted: '已接受，等待连接',
  active: '协助中',
  declined: '已拒绝',
  cancelled: '已取消',
  ended: '已结束',
  expired: '已过期',
}

/** How it stands, in a few words. */
export function assistanceStateLabel(session: RemoteAssistanceSession | undefined) {
  if (!session) return '正在读取状态…'
  return session.state === 'active' && !session.connectedAt ? '正在连接…' : labels[session.state]
}

/** Who uses whose computer, with "{name}" for the other one: now, no longer, or soon. */
export function assistanceRoleText(isOwner: boolean, when: 'now' | 'over' | 'soon') {
  const [own, others] = {
    now: ['{name} 正在操作你的电脑', '你正在操作 {name} 的电脑'],
    over: ['协助方：{name}', '协助对象：{name} 的电脑'],
    soon: ['{name} 将操作你的电脑', '你将操作 {name} 的电脑'],
  }[when]
  return isOwner ? own! : others!
}
