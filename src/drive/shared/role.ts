/** What somebody may do with a table or a document. */
export type SharedRole = 'owner' | 'editor' | 'viewer'

export const readSharedRole = (value: unknown): SharedRole =>
  value === 'owner' || value === 'editor' ? value : 'viewer'

/** As the title bars name them. */
export const roleNames: Readonly<Record<SharedRole, string>> = {
  owner: '创建者',
  editor: '可编辑',
  viewer: '仅查看',
}
