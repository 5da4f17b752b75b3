/** The page that shows a bot's cloud computer: a small drawn browser that takes clicks and typing. */
export function browserViewerPage({ name, isInteractive }: { name: string; isInteractive: boolean }) {
  const settings = JSON.stringify({ name, isInteractive }).replaceAll('<', '\\u003c')
  // The page is one template literal, so its script joins strings with + and must not use
  // backticks itself. Its handlers change typed, pointer or isInteractive and then call draw,
  // which repaints the whole canvas. Typing, keys and clicks are dropped while isInteractive is
  // false, also when they come as messages from the parent page. Clicks are scaled to canvas
  // pixels: shown 640 wide, the 1280 canvas has a scale of 2, so a click 100 from its left edge
  // lands at 200. The title changes and the parent hears ready only after the first drawing.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Connecting</title>
<style>
  html, body { margin: 0; height: 100%; background: #15161a }
  body { display: grid; place-items: center }
  canvas { max-width: 100%; max-height: 100%; outline: 0 }
  p { position: fixed; right: 12px; bottom: 8px; margin: 0; color: #5d6069; font: 13px system-ui, sans-serif }
</style>
<canvas width="1280" height="800" tabindex="0" aria-label="Cloud computer"></canvas>
<p></p>
<script>
  const settings = ${settings}
  const canvas = document.querySelector('canvas')
  const paint = canvas.getContext('2d')
  let isInteractive = settings.isInteractive
  let typed = ''
  let pointer = null

  function box(x, y, width, height, radius, colour) {
    paint.fillStyle = colour
    paint.beginPath()
    paint.roundRect(x, y, width, height, radius)
    paint.fill()
  }
  function write(text, x, y, size, colour, weight = 400) {
    paint.fillStyle = colour
    paint.font = weight + ' ' + size + 'px system-ui, sans-serif'
    paint.fillText(text, x, y)
  }
  function draw() {
    box(0, 0, 1280, 800, 0, '#ffffff')
    box(0, 0, 1280, 84, 0, '#e9eaee')
    box(16, 10, 230, 34, 8, '#ffffff')
    write('Train times', 34, 33, 15, '#2b2d33')
    box(16, 48, 1248, 30, 15, '#ffffff')
    write('trains.example/berlin-hamburg', 36, 68, 14, '#5d6069')
    write('Berlin to Hamburg', 96, 170, 34, '#1d1f24', 600)
    box(96, 200, 620, 48, 10, '#f1f2f5')
    write(typed || 'Search for a station', 116, 231, 18, typed ? '#1d1f24' : '#8a8d96')
    const trains = [['08:06', '09:53', '€39.90'], ['09:06', '10:52', '€29.90'], ['10:06', '11:53', '€54.90']]
    trains.forEach(([leaves, arrives, price], row) => {
      const y = 280 + row * 96
      box(96, y, 1088, 80, 12, row === 1 ? '#eef4ff' : '#f8f8fa')
      write(leaves + '  –  ' + arrives, 124, y + 48, 22, '#1d1f24', 600)
      write('Direct, 1 h 47 min', 400, y + 47, 17, '#5d6069')
      write(price, 1076, y + 48, 22, '#1d1f24', 600)
    })
    // Beside the remote screen, which looks the same for whoever controls it.
    document.querySelector('p').textContent = isInteractive ? 'You have control' : settings.name + ' is browsing'
    if (pointer) box(pointer.x - 7, pointer.y - 7, 14, 14, 7, '#3b6fe0')
  }

  const tell = (type, message) => parent !== window && parent.postMessage({ browserViewer: true, type, message }, '*')
  function type(text) {
    if (!isInteractive) return
    typed = (typed + text).slice(0, 60)
    draw()
  }
  function press(key) {
    if (!isInteractive) return
    if (key === 65288) typed = typed.slice(0, -1)
    draw()
  }

  window.setBrowserInteractive = (value) => { isInteractive = value; draw() }
  window.getBrowserPreview = () => canvas.toDataURL('image/png')
  canvas.addEventListener('pointerdown', (event) => {
    if (!isInteractive) return
    const shown = canvas.getBoundingClientRect()
    const scale = canvas.width / shown.width
    pointer = { x: (event.clientX - shown.left) * scale, y: (event.clientY - shown.top) * scale }
    draw()
  })
  canvas.addEventListener('keydown', (event) => {
    if (event.key === 'Backspace') press(65288)
    else if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) type(event.key)
  })
  // The phone app embeds this page and speaks to it by messages.
  window.addEventListener('message', ({ source, data }) => {
    const command = source === parent && data?.browserCommand
    if (!command) return
    if (command.type === 'interactive') window.setBrowserInteractive(command.value === true)
    else if (command.type === 'text') type(command.text)
    else if (command.type === 'key') press(command.key)
    else if (command.type === 'paste') { type(command.text); tell('pasted') }
  })
  window.addEventListener('offline', () => { document.title = 'Bots browser disconnected' })
  window.addEventListener('online', () => { document.title = 'Bots browser connected' })

  draw()
  document.title = 'Bots browser connected'
  tell('ready')
</script>
`
}
