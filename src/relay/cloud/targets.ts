import type { CloudIdentity } from '#shared/hosts/cloudIdentity.ts'
import type { PendingCommands } from '../pending.ts'
import type { CloudRpcTransport } from './transport.ts'
import type { CloudCommand, CloudReply } from './wire.ts'
