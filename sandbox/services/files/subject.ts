import type { Subject } from '../../core/subject.ts'
import { downloadEndpoints } from './downloads.ts'
import { fileMethods } from './methods.ts'
import { fileOrders } from './orders.ts'
import { uploadEndpoints } from './uploads.ts'

export const files: Subject = {
  endpoints: [uploadEndpoints, downloadEndpoints],
  methods: [fileMethods],
  orders: [fileOrders],
}
