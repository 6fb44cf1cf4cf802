import type { PluginListenerHandle } from '@capacitor/core'
import { nativePlugin } from '../native.ts'

/** What a page on the phone wants of the computer behind it. */
export interface PreviewProxyEvents {
  http: { reqId: string; url: string; method: string; headers: Record<string, string>; bodyBase64?: string }
  wsopen: { wsId: string; url: string; protocols?: string[] }
  wsframe: { wsId: string; text?: string; dataBase64?: string }
  wsclose: { wsId: string; code?: number; reason?: string }
  tcpopen: { tcpId: string; host: string; port: number }
  tcpdata: { tcpId: string; dataBase64: string }
  tcpclose: { tcpId: string }
  browsernav: { url?: string; title?: string }
  browserclose: Record<string, never>
}

/** Serves pages on an address of the phone itself, or sends a browser window through the app. */
export interface PreviewProxyPlugin {
  /** Port 0 is any free one. Pages get an answer only with the guard in their first address. */
  start(options: { port: number }): Promise<{ port: number; guard: string }>
  respond(answer: {
    reqId: string
    status: number
    statusText: string
    headers: Record<string, string>
    bodyBase64: string
  }): Promise<unknown>
  respondError(answer: { reqId: string; status: number; message: string }): Promise<unknown>
  wsDeliver(frame: { wsId: string; text?: string; dataBase64?: string }): Promise<unknown>
  wsClose(end: { wsId: string; code?: number; reason?: string }): Promise<unknown>
  tcpDeliver(data: { tcpId: string; dataBase64: string }): Promise<unknown>
  tcpClose(end: { tcpId: string }): Promise<unknown>
  stop(): Promise<unknown>
  startForwardProxy(options: { port: number }): Promise<{ port: number }>
  setProxy(proxy: { host: string; port: number; bypass: string[] }): Promise<unknown>
  clearProxy(): Promise<unknown>
  stopForwardProxy(): Promise<unknown>
  openBrowser(page: { url: string }): Promise<unknown>
  closeBrowser(): Promise<unknown>
  addListener<Name extends keyof PreviewProxyEvents>(
    event: Name,
    listener: (event: PreviewProxyEvents[Name]) => void,
  ): Promise<PluginListenerHandle>
}

export const previewProxyPlugin = () => nativePlugin<PreviewProxyPlugin>('PreviewProxy')
