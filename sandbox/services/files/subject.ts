/*
 * Joins the endpoints, methods and orders for relay files into one subject and puts two files on
 * the relay at the start.
 */
import { corridor } from '../../computer/corridor.ts'
import { pdfFile } from '../../computer/documents.ts'
import type { Subject } from '../../core/subject.ts'
import { downloadEndpoints } from './downloads.ts'
import { fileMethods } from './methods.ts'
import { fileOrders } from './orders.ts'
import { relayFilesOf } from './relayFiles.ts'
import { uploadEndpoints } from './uploads.ts'

export const files: Subject = {
  endpoints: [uploadEndpoints, downloadEndpoints],
  methods: [fileMethods],
  orders: [fileOrders],
  /** What people have sent to their assistants before the sandbox started. */
  start(world) {
    const files = relayFilesOf(world)
    // Fixed ids, where keep would otherwise make random ones, let these files be named from
    // elsewhere.
    files.keep('门店走廊.mp4', corridor, '', 'f-7c1e40')
    files.keep('装修合同.pdf', pdfFile(['装修合同', '付款节点', '违约责任']), '', 'f-91ab02')
  },
}
