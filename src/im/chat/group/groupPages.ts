/** What opens over a group's settings. */
export type GroupPage = 'add' | 'announcement' | 'members' | 'remove'
