/*
 * Starts the sandbox from the command line, with the port from the environment and the other
 * choices from the arguments. Once the server is up, it prints the address and the accounts to
 * sign in with.
 */
import { passwordOf } from './core/cast.ts'
import { startSandbox } from './server.ts'
import { smsCode } from './sms.ts'

const port = Number(process.env.PORT ?? 4180)
/** `npm start -- --shell=android` */
const shell = (['android', 'ios'] as const).find((name) => process.argv.includes(`--shell=${name}`))
/** `npm run dev -- --tabs=claude+chat` */
const tabs = process.argv.find((argument) => argument.startsWith('--tabs='))?.slice('--tabs='.length)

try {
  const { url, demo } = await startSandbox({
    port,
    app: process.argv.includes('--dev') ? 'dev' : 'dist',
    ...(shell && { shell }),
    ...(tabs && { tabs }),
  })
  console.log(`
  Pemberlo          ${url}
  Demo account      ${demo.username}
  Password          ${demo.password}
  Two others        lin, ${passwordOf('lin')}
                    chen, ${passwordOf('chen')}
  Code of each SMS  ${smsCode}

  Computers, network and messages are played at ${url}/sandbox
`)
} catch (error) {
  // Any failure to start ends the process with code 1; only a taken port gets advice instead of
  // the error's own message.
  const { code, message } = error as NodeJS.ErrnoException
  console.error(code === 'EADDRINUSE' ? `Port ${port} is taken: set PORT to another one.` : message)
  process.exit(1)
}
