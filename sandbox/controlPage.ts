/*
 * Builds the HTML of the sandbox's control page once, when the module is loaded. The orders'
 * buttons are written into the page's script as JSON, and the script turns them into real buttons.
 * A click posts the order to `/sandbox/control` with the account from the input field, shows the
 * answer and then reloads the list of faults. The text area sends its JSON as typed, without
 * adding that account.
 */
import { cast } from './core/cast.ts'
import { services } from './services/all.ts'

/**
 * Gives pairs of a label and an order, the shape that the page's loop takes apart. An order with
 * an empty `buttons` gets no button but is still named under "Other orders".
 */
const buttons = Object.entries(services.orders).flatMap(([action, order]) =>
  Object.entries(order.buttons).map(([label, fields]) => [label, { action, ...fields }]),
)

/**
 * Only suggestions: the field also takes the name of an account that isn't in the cast.
 */
const people = cast.map(({ username, name }) => `<option value="${username}">${name}</option>`)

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
<label>Account <input id="account" value="demo" list="people"></label>
<datalist id="people">${people.join('')}</datalist>
<div id="orders"></div>
<p>Other orders: ${Object.keys(services.orders).join(', ')}.</p>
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
  for (const [label, order] of ${JSON.stringify(buttons)}) {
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
