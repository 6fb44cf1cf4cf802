import type { PreviewProxyPlugin } from '#platform/plugins/previewProxy.ts'
import { definedFields } from '#shared/definedFields.ts'
import { filledText, finiteNumber, givenText, isRecord } from '#shared/records.ts'

/** Hands on what the computer tells of a socket; the answer names one that has ended. */
export function deliverSocketNotice(plugin: PreviewProxyPlugin, notice: unknown) {
  const { type, wsId: id, text, dataBase64, code, reason } = isRecord(notice) ? notice : {}
  const wsId = filledText(id)
  if (!wsId) return undefined
  if (type === 'close' || type === 'error') {
    const end = definedFields({ wsId, code: finiteNumber(code), reason: givenText(reason) })
    plugin.wsClose(end).catch(() => {})
    return wsId
  }
  const frame = definedFields({ wsId, text: givenText(text), dataBase64: givenText(dataBase64) })
  plugin.wsDeliver(frame).catch(() => {})
}

/** Hands on what the computer tells of a plain connection; the answer names one that has ended. */
export function deliverTcpNotice(plugin: PreviewProxyPlugin, notice: unknown) {
  const { type, tcpId: id, dataBase64 } = isRecord(notice) ? notice : {}
  const tcpId = filledText(id)
  if (!tcpId) return undefined
  if (type === 'close' || type === 'error') {
    plugin.tcpClose({ tcpId }).catch(() => {})
    return tcpId
  }
  if (type === 'data') plugin.tcpDeliver({ tcpId, dataBase64: givenText(dataBase64) ?? '' }).catch(() => {})
}
