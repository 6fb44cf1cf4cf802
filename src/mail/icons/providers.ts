/*
 * Holds what is known of the mail providers in three tables under the same ids: how each is drawn,
 * which words name it and which domains belong to it. The view reads the first by id, and
 * mailProviderOf searches the other two, words before domains. Words are compared whole with the
 * lower-case runs of letters and digits in a hint, so they must be such runs themselves: "Outlook
 * / Hotmail" gives "outlook" and "hotmail".
 */
import type { MailAccountIcon } from '../records/accountIcon.ts'

/**
 * Taken from the type of the stored icon, so an id added there doesn't compile until all three
 * tables have an entry for it.
 */
export type MailProviderId = Extract<MailAccountIcon, { kind: 'provider' }>['id']

export interface MailProvider {
  /** Its name is the same in every language. */
  label: string
  /**
   * Fills the path or the letters; the envelope doesn't use it.
   */
  colour?: string
  /** A drawing of 24 × 24, or a few letters; without either an envelope stands for it. */
  mark?: { path: string } | { text: string }
}

/**
 * "custom" has neither colour nor mark and so comes out as the envelope.
 */
export const mailProviders: Record<MailProviderId, MailProvider> = {
  gmail: {
    label: 'Gmail',
    colour: '#ea4335',
    mark: {
      path: 'M2 19.5V6.2C2 4.4 4 3.4 5.4 4.4L12 9.3l6.6-4.9C20 3.4 22 4.4 22 6.2v13.3h-4.6v-8L12 15.5l-5.4-4v8z',
    },
  },
  outlook: { label: 'Outlook / Hotmail', colour: '#0078d4', mark: { text: 'O' } },
  163: { label: '网易 163 邮箱', colour: '#c20c0c', mark: { text: '163' } },
  qq: { label: 'QQ 邮箱', colour: '#12b7f5', mark: { text: 'QQ' } },
  126: { label: '网易 126 邮箱', colour: '#c20c0c', mark: { text: '126' } },
  189: { label: '189 邮箱', colour: '#168bd2', mark: { text: '189' } },
  139: { label: '139 邮箱', colour: '#0085d0', mark: { text: '139' } },
  sina: { label: '新浪邮箱', colour: '#e6162d', mark: { text: '浪' } },
  aliyun: { label: '阿里云邮箱', colour: '#ff6a00', mark: { text: '云' } },
  icloud: {
    label: 'iCloud',
    colour: '#3693f3',
    mark: {
      path: 'M6.5 18.5a4.5 4.5 0 0 1-.6-8.96A6 6 0 0 1 17.4 8.9a4.85 4.85 0 0 1 .1 9.6z',
    },
  },
  yahoo: { label: 'Yahoo', colour: '#6001d2', mark: { text: 'Y!' } },
  custom: { label: '自定义邮箱' },
}

/** Words by which other devices name a provider. */
export const mailProviderAliases: Record<MailProviderId, readonly string[]> = {
  gmail: ['gmail', 'google', 'googlemail'],
  outlook: ['outlook', 'hotmail', 'live', 'msn', 'microsoft'],
  163: ['163', 'netease'],
  qq: ['qq', 'tencent', 'foxmail'],
  126: ['126'],
  189: ['189'],
  139: ['139'],
  sina: ['sina'],
  aliyun: ['aliyun', 'alibaba'],
  icloud: ['icloud', 'apple', 'me', 'mac'],
  yahoo: ['yahoo', 'ymail', 'rocketmail'],
  custom: ['custom'],
}

/**
 * Entries are in small letters without a dot at either end, as the address is brought to that form
 * before it is compared. Each covers its subdomains too: mail.yahoo.co.jp ends in ".yahoo.co.jp",
 * while notqq.com doesn't end in ".qq.com". The empty list of "custom" means that no address leads
 * to it; a hint can.
 */
export const mailProviderDomains: Record<MailProviderId, readonly string[]> = {
  gmail: ['gmail.com', 'googlemail.com'],
  outlook: [
    ...['outlook.com', 'hotmail.com', 'live.com', 'msn.com', 'live.cn', 'outlook.fr'],
    ...['hotmail.co.uk', 'hotmail.fr', 'live.co.uk', 'outlook.jp'],
  ],
  163: ['163.com', 'vip.163.com'],
  qq: ['qq.com', 'foxmail.com'],
  126: ['126.com'],
  189: ['189.cn'],
  139: ['139.com'],
  sina: ['sina.com', 'sina.cn'],
  aliyun: ['aliyun.com'],
  icloud: ['icloud.com', 'me.com', 'mac.com'],
  yahoo: [
    ...['yahoo.com', 'yahoo.co.jp', 'yahoo.co.uk', 'yahoo.com.hk', 'yahoo.com.tw', 'yahoo.com.au'],
    ...['yahoo.ca', 'yahoo.de', 'yahoo.fr', 'ymail.com', 'rocketmail.com'],
  ],
  custom: [],
}
