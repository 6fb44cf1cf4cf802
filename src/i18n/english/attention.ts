/** Texts that the inbox of requests words in its own way. */
export default {
  '需要操作确认': 'Approval needed',
  '需要你回答': 'Your answer needed',
  '助理会话': 'Assistant conversation',
  '收起': 'Minimize',
}
