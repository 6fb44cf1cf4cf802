import { UnfinishedWork } from '#ui/layers/UnfinishedWork.ts'

/** Which files are still to be shared to a group. */
export const missedShares = new UnfinishedWork('sharing', {
  title: '分享到群文件',
  missed: '上次还没分享完应用就关闭了，群里可能还没有：{names}',
})
