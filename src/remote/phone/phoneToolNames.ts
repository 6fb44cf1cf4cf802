/** The tools by which an assistant operates a phone. */
export const phoneToolNames: ReadonlySet<string> = new Set([
  'phone_act',
  'phone_screen',
  'phone_notifications',
  'phone_settings',
  'phone_devices',
  'phone_task_result',
])
