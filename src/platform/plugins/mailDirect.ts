import type { PluginListenerHandle } from '@capacitor/core'
import { nativePlugin } from '../native.ts'

export interface MailDirectEvents {
  /** How far a running `mail.sync` has come. */
  syncProgress: {
    requestId: string
    accountId: string
    mailbox: string
    loaded: number
    total: number
    available: number
  }
  /** The text of a mail, before the answer to its `mail.message`. */
  messageReady: { requestId: string; accountId: string; message: unknown }
}

/**
 * Reads and sends mail over connections of the phone's own. Its failures carry a `code`. Secrets are no arguments: with
 * a ticket the plug-in asks the page's `__tovraTakeMailProfile` for them.
 */
export interface MailDirectPlugin {
  execute(request: {
    requestId: string
    method: string
    account: object
    params: object
    scope?: string
    importTicket?: string
  }): Promise<unknown>
  cancel(request: { requestId: string }): Promise<unknown>
  /** `clear` deletes the mail that is kept on the phone, too. */
  release(request: { accountId?: string; clear: boolean }): Promise<unknown>
  /** Accounts whose servers were entered on this phone. */
  manualAccounts(request: { scope: string }): Promise<{ supported: boolean; accounts: unknown[] }>
  /** Shows the phone's own form for servers. */
  configureManual(request: {
    id?: string
    email: string
    label: string
    icon?: object | null
    scope: string
    locale: 'zh' | 'en'
    importTicket?: string
    palette?: Record<string, string>
  }): Promise<{ cancelled?: boolean; id?: string; sealed?: string }>
  restoreDiscovery(request: { scope: string; id: string }): Promise<unknown>
  /** Fetches a picture from the internet, out of the page's sight. */
  remoteImage(request: { url: string }): Promise<{ dataUrl: unknown }>
  addListener<Name extends keyof MailDirectEvents>(
    event: Name,
    listener: (event: MailDirectEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}

export const mailDirectPlugin = () => nativePlugin<MailDirectPlugin>('MailDirect')
