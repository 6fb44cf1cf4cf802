/**
 * What the groups' workbench says in English where the rest of the app says something else. These hold there alone, by
 * way of `useWorkbenchTr`.
 */
export default {
  '任务': 'Tasks',
  '已回复': 'Reply ready',
  '当前没有进行中的任务': 'No running tasks',
  '确认删除': 'Delete',
  '任务详情': 'Task detail',
  '同意': 'Approve',
  '处理中': 'Updating',
  '子代理': 'Subagents',
  '待确认': 'Awaiting approval',
  '成员': 'Member',
  '人类': 'Member',
  '暂无成员': 'No members',
  '正文': 'Text',
  '状态未知': 'Status unavailable',
  '空间': 'Space',
  '等待审批': 'Awaiting approval',
  '群成员': 'Group members',
  '读取失败': 'Request failed',
  '资料': 'Docs',
}
