/** The page of the server that is being worked on: a form, a list and a live line. */
export const notesPage = (notes: readonly string[], visits: number) => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>notes-app</title>
<style>
  body { margin: 24px; font: 17px/1.5 system-ui; color: #1c2733; }
  h1 { font-size: 24px; }
  form { display: flex; gap: 8px; }
  input { flex: 1; min-width: 0; }
  input, button { padding: 10px 12px; border: 1px solid #9aa7b4; border-radius: 8px; font: inherit; }
  footer { color: #5b6b7a; font-size: 14px; }
</style>
<h1>notes-app</h1>
<form method="post" action="/notes">
  <input name="note" aria-label="Note" required>
  <button>Add</button>
</form>
<ul>${notes.map((note) => `<li>${escaped(note)}</li>`).join('')}</ul>
<p role="status">offline</p>
<button id="ring" type="button">Ring</button>
<footer>Visit ${visits} · <a href="/archive">Archive</a></footer>
<script>
  const status = document.querySelector('[role=status]')
  const socket = new WebSocket(location.origin.replace('http', 'ws') + '/live')
  socket.onopen = () => { status.textContent = 'live' }
  socket.onmessage = ({ data }) => { status.textContent = data }
  socket.onclose = () => { status.textContent = 'offline' }
  document.querySelector('#ring').onclick = () => socket.send('ring')
</script>
</html>
`

/**
 * Notes are whatever was posted to the form, so they pass through here before they are set into
 * the list; otherwise a note with a tag in it would become part of the page. Each of the four
 * characters turns into its numeric entity: `<` has the code 60, so `a<b` becomes `a&#60;b`. One
 * pass handles them all, so the `&` of a new entity isn't replaced again.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
