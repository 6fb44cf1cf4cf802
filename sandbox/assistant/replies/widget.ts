/** A small page with a lamp and a slider. */
export const lanternWidget = (label: string) => `<style>
  main { display: grid; gap: 16px; justify-items: center; padding: 20px }
  #lamp { width: 96px; height: 96px; border-radius: 50%; background: #ffcf70; opacity: .4; transition: opacity .2s }
  label { display: grid; gap: 8px; width: 100%; max-width: 260px; text-align: center; color: #8a7a66 }
</style>
<main>
  <div id="lamp"></div>
  <label>${label}<input id="light" type="range" min="10" max="100" value="40"></label>
</main>
<script>
  light.oninput = () => { lamp.style.opacity = light.value / 100 }
</script>`

/** A page within a reply: how much faster a search became. */
export const barsWidget = (title: string, names: readonly string[]) => `<show_widget title="${title}">
<style>
  main { display: grid; gap: 14px; padding: 16px }
  .bar { display: grid; gap: 6px }
  .bar i { display: block; height: 14px; border-radius: 7px; background: #e0913a }
</style>
<main>
${[480, 210, 90, 35].map((ms, i) => `  <div class="bar">${names[i]} · ${ms} ms<i style="width: ${ms / 5}%"></i></div>`).join('\n')}
</main>
</show_widget>`
