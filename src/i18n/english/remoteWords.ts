/**
 * What control from afar says in English where the rest of the app says something else. These hold there alone, by way
 * of `useRemoteTr`.
 */
export default {
  '已拒绝': 'Declined',
  '已结束': 'Ended',
  '查看详情': 'View details',
  '正在处理…': 'Working…',
  '高清': 'High',
}
