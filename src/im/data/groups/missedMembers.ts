import { UnfinishedWork } from '#ui/layers/UnfinishedWork.ts'

/** Who is still to be added to a group. */
export const missedMembers = new UnfinishedWork('inviting', {
  title: '添加成员',
  missed: '上次还没加完应用就关闭了，可能还不在群里：{names}',
})
