import type { Subject } from '../../core/subject.ts'
import { momentEndpoints } from './endpoints.ts'

export const moments: Subject = {
  endpoints: [momentEndpoints],
}
