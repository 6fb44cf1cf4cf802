import { startSandbox } from './server.ts'
import { smsCode } from './sms.ts'

const port = Number(process.env.PORT ?? 4180)

try {
  const { url, demo } = await startSandbox({ port, app: process.argv.includes('--dev') ? 'dev' : 'dist' })
  console.log(`
  Pemberlo          ${url}
  Demo account      ${demo.username}
  Password          ${demo.password}
  Code of each SMS  ${smsCode}

  Computers, network and messages are played at ${url}/sandbox
`)
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException
  console.error(code === 'EADDRINUSE' ? `Port ${port} is taken: set PORT to another one.` : message)
  process.exit(1)
}
