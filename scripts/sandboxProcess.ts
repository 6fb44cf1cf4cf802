import { startSandbox } from '../sandbox/server.ts'

const { url } = await startSandbox()
process.send?.(url)
// Whoever has sent a picture leaves in this way only.
process.on('disconnect', () => process.exit())
