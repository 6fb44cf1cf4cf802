import { UnfinishedWork } from '#ui/layers/UnfinishedWork.ts'

/** Who is still to get what is being forwarded. */
export const missedForwards = new UnfinishedWork('forwarding', {
  title: '转发',
  missed: '上次还没发完应用就关闭了，可能没收到：{names}',
})
