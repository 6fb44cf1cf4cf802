import type { Subject } from '../../core/subject.ts'
import { notebookEndpoints } from './endpoints.ts'

export const notebook: Subject = {
  endpoints: [notebookEndpoints],
}
