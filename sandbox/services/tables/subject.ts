import type { Subject } from '../../core/subject.ts'
import { tableEndpoints } from './endpoints.ts'

/** Tables in the cloud that several people edit. */
export const tables: Subject = {
  endpoints: [tableEndpoints],
}
