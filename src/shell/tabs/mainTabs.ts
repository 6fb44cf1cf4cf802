export type MainTabId = 'code' | 'workspace' | 'colleagues' | 'im' | 'me' | 'claude' | 'chat'

export interface MainTab {
  id: MainTabId
  /** Translated when it is drawn. */
  label: string
  /** Lines on a grid of 24. */
  icon: readonly string[]
}

/** The tabs that the app offers as it ships. The others are built, too; a page whose root names them has them. */
const offered: readonly MainTabId[] = ['code', 'workspace', 'colleagues', 'im', 'me']

/** `<html data-tabs="claude chat">`, as the sandbox writes it for "?tabs=claude+chat". */
const alsoOffered = globalThis.document?.documentElement.dataset.tabs?.split(' ')

/** In the order of the bar. A new one also needs its pane in `MainTabShell`. */
const allTabs: readonly MainTab[] = [
  { id: 'code', label: '代码', icon: ['m8 6.5-5.5 5.5L8 17.5', 'm16 6.5 5.5 5.5L16 17.5'] },
  { id: 'claude', label: '原生会话', icon: ['M3 5h18v14H3z', 'm7 9.5 3 2.5-3 2.5', 'M12.5 15H17'] },
  {
    id: 'workspace',
    label: '助理',
    icon: ['M12 3c.7 4.7 3.3 7.3 9 9-5.7 1.7-8.3 4.3-9 9-.7-4.7-3.3-7.3-9-9 5.7-1.7 8.3-4.3 9-9Z'],
  },
  {
    id: 'colleagues',
    label: 'AI同事',
    icon: [
      'M5.3 8a3.7 3.7 0 1 0 7.4 0 3.7 3.7 0 1 0-7.4 0',
      'M2.5 20c.3-4 2.9-6.3 6.5-6.3s6.2 2.3 6.5 6.3',
      'M15.6 4.6a3.7 3.7 0 0 1 0 6.8M18 14.3c2.1.9 3.3 2.9 3.5 5.7',
    ],
  },
  {
    id: 'im',
    label: '聊天',
    icon: [
      'M12 3.5c5.2 0 9 3.4 9 7.9s-3.8 7.9-9 7.9c-1.2 0-2.3-.2-3.3-.5L4 20.5l1.2-3.7C3.8 15.4 3 13.5 3 11.4c0-4.5 3.8-7.9 9-7.9Z',
    ],
  },
  {
    id: 'chat',
    label: '纯聊天',
    icon: ['M7.5 18.5h9.7a4.3 4.3 0 0 0 .6-8.5 6 6 0 0 0-11.6 1.2 3.7 3.7 0 0 0 1.3 7.3Z', 'M9.5 14h5'],
  },
  {
    id: 'me',
    label: '我的',
    icon: ['M7.8 8a4.2 4.2 0 1 0 8.4 0 4.2 4.2 0 1 0-8.4 0', 'M4 20.5c.4-4.3 3.5-6.7 8-6.7s7.6 2.4 8 6.7'],
  },
]

export const mainTabs = allTabs.filter(({ id }) => offered.includes(id) || alsoOffered?.includes(id))

export const lastTabKey = 'tovra.lastTab'

/** The tab that was shown last; whatever else is stored gives the computers. */
export const parseStoredTab = (stored: string | undefined): MainTabId =>
  mainTabs.find(({ id }) => id === stored)?.id ?? 'code'
