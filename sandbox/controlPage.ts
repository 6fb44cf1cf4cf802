import { actionNames } from './control.ts'

const orders = [
  ['Studio Mac offline', { action: 'online', device: 'pc-studio', online: false }],
  ['Studio Mac online', { action: 'online', device: 'pc-studio', online: true }],
  ['Cut the relay for 10 s', { action: 'cut', ms: 10_000 }],
  ['Lose all answers for 30 s', { action: 'silence', ms: 30_000 }],
  ['Slow network', { action: 'delay', ms: 1500 }],
  ['Fast network', { action: 'delay', ms: 0 }],
  ['Let the phone wait for consent', { action: 'approval', answer: 'pending' }],
  ['Turn the phone away', { action: 'approval', answer: 'denied' }],
  ['Let the phone in', { action: 'approval', answer: 'approved' }],
  ['Write a message', { action: 'message', from: 'lin', text: '周五的会改到三点，方便吗？' }],
  ['Give a cloud assistant', { action: 'cloud' }],
  ['Change the password to sandbox-new', { action: 'password', password: 'sandbox-new' }],
] as const

/** Buttons for the usual orders, and a field for any other. */
export const controlPage = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Sandbox</title>
<style>
  body { font: 16px/1.5 system-ui; max-width: 44rem; margin: 2rem auto; padding: 0 1rem; color-scheme: light dark }
  button, input, textarea { font: inherit; margin: 0 .4rem .4rem 0; padding: .4rem .7rem }
  textarea { width: 100%; box-sizing: border-box }
  pre { white-space: pre-wrap }
</style>
<h1>Sandbox</h1>
<label>Account <input id="account" value="demo"></label>
<div id="orders"></div>
<p>Other orders: ${actionNames.join(', ')}.</p>
<textarea id="order" rows="3" aria-label="Order">{ "action": "account" }</textarea>
<button id="send">Send the order</button>
<pre id="answer" role="status"></pre>
<h2>Protocol faults</h2>
<button id="clear">Clear</button>
<pre id="faults"></pre>
<script type="module">
  const byId = (id) => document.getElementById(id)
  const show = (id, value) => { byId(id).textContent = JSON.stringify(value, null, 2) }
  const faults = async () => show('faults', await (await fetch('/sandbox/faults')).json())
  const send = async (order) => {
    const headers = { 'content-type': 'application/json' }
    show('answer', await (await fetch('/sandbox/control', { method: 'POST', headers, body: JSON.stringify(order) })).json())
    await faults()
  }
  for (const [label, order] of ${JSON.stringify(orders)}) {
    const button = document.createElement('button')
    button.textContent = label
    button.onclick = () => send({ ...order, account: byId('account').value })
    byId('orders').append(button)
  }
  byId('send').onclick = () => send(JSON.parse(byId('order').value))
  byId('clear').onclick = async () => { await fetch('/sandbox/faults', { method: 'DELETE' }); await faults() }
  await faults()
</script>
`
