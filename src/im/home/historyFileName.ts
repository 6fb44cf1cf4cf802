import { safeFileName } from '#shared/files/paths.ts'

/** Others choose what a group is called. */
export const historyFileName = (title: string) =>
  safeFileName(`${title.replace(/[/\\:*?"<>|]/g, '_')}-聊天记录.txt`)
