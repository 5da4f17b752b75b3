/**
 * Builds a complete HTML document as one string, with the settings written into its script as
 * JSON. The script opens a WebSocket to the address, redraws the whole 1280 by 800 canvas for each
 * screen it receives, and returns clicks, keys and text through `send`, which drops them unless
 * the page is interactive and connected. The first screen, not the opened socket, makes the page
 * ready. Inside a frame, the page reports `ready`, `loading`, `error` and the outcome of a paste
 * to its parent, and takes commands from that parent alone.
 */
type ViewerPage = {
  /** Where its live connection begins. */
  address: string
  /**
   * Only the state at the start: `setBrowserInteractive`, or an `interactive` command from the
   * parent, changes it later without a new connection. While it is false, clicks, keys and text
   * are dropped and a paste is answered with `pasteError`, but drawing and zooming with two
   * fingers go on. A page made for embedding starts with false, so its parent has to send the
   * value `true` before input gets through.
   */
  isInteractive: boolean
}

/**
 * The page that shows a bot's cloud computer, in a window of its own, in the desktop app or in the phone's frame. It
 * only draws what the service tells it and passes on clicks and keys.
 */
export function browserViewerPage(settings: ViewerPage) {
  // The document is a single template literal, so a backtick or a dollar sign with a brace in the
  // script would be read here, not in the browser; the script joins its strings with `+` for that
  // reason. In the settings, `<` becomes an escape that JavaScript reads back as `<`, so no value
  // can close the script element early. Clicks are scaled to canvas pixels: on a canvas shown 640
  // wide, the scale is 1280 / 640 = 2, and a click 100 from its left edge is sent as x = 200. The
  // measured box includes the zoom, so this holds for an enlarged picture too.
  return `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>Connecting</title>
<style>
  html, body { margin: 0; height: 100%; background: #15161a }
  body { display: grid; place-items: center; overflow: hidden; transform-origin: 0 0 }
  canvas { max-width: 100%; max-height: 100%; outline: 0 }
  p { position: fixed; right: 12px; bottom: 8px; margin: 0; color: #b9bcc6; font: 13px system-ui, sans-serif }
</style>
<canvas width="1280" height="800" tabindex="0" aria-label="Cloud computer"></canvas>
<p role="status"></p>
<script>
  const settings = ${JSON.stringify(settings).replaceAll('<', '\\u003c')}
  const canvas = document.querySelector('canvas')
  const paint = canvas.getContext('2d')
  const longestPaste = 100000
  let isInteractive = settings.isInteractive
  let connection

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
  function draw({ site, fields, pointer, signedInAs }) {
    const isSigningIn = site === 'sign-in'
    box(0, 0, 1280, 800, 0, '#ffffff')
    box(0, 0, 1280, 84, 0, '#e9eaee')
    box(16, 10, 230, 34, 8, '#ffffff')
    write(isSigningIn ? 'Sign in' : 'Train times', 34, 33, 15, '#2b2d33')
    box(16, 48, 1248, 30, 15, '#ffffff')
    write('trains.example/' + (isSigningIn ? 'sign-in' : 'berlin-hamburg'), 36, 68, 14, '#5d6069')
    write(isSigningIn ? 'Sign in to Trains' : 'Berlin to Hamburg', 96, 170, 34, '#1d1f24', 600)
    if (signedInAs) write(signedInAs, 900, 170, 16, '#5d6069')
    for (const { label, y, text, isFocused } of fields) {
      box(94, y - 2, 624, 52, 12, isFocused ? '#3b6fe0' : '#ffffff')
      box(96, y, 620, 48, 10, '#f1f2f5')
      write(text || label, 116, y + 31, 18, text ? '#1d1f24' : '#8a8d96')
    }
    if (isSigningIn) {
      box(96, 336, 620, 48, 10, '#1d1f24')
      write('Sign in', 376, 367, 18, '#ffffff', 600)
    } else {
      const trains = [['08:06', '09:53', '€39.90'], ['09:06', '10:52', '€29.90'], ['10:06', '11:53', '€54.90']]
      trains.forEach(([leaves, arrives, price], row) => {
        const y = 280 + row * 96
        box(96, y, 1088, 80, 12, row === 1 ? '#eef4ff' : '#f8f8fa')
        write(leaves + '  –  ' + arrives, 124, y + 48, 22, '#1d1f24', 600)
        write('Direct, 1 h 47 min', 400, y + 47, 17, '#5d6069')
        write(price, 1076, y + 48, 22, '#1d1f24', 600)
      })
    }
    if (pointer) box(pointer.x - 7, pointer.y - 7, 14, 14, 7, '#3b6fe0')
  }

  const tell = (type, message) => parent !== window && parent.postMessage({ browserViewer: true, type, message }, '*')
  const isConnected = () => connection?.readyState === WebSocket.OPEN
  function send(input) {
    if (isInteractive && isConnected()) connection.send(JSON.stringify(input))
  }
  function paste(text) {
    if (text.length > longestPaste) return tell('pasteError', 'This text is too long to paste.')
    if (!isInteractive || !isConnected()) return tell('pasteError', 'Take control to paste.')
    send({ type: 'text', text })
    tell('pasted')
  }

  /** A connection that ends is tried once more: the second failure is final. */
  function connect(isSecondTry) {
    const line = document.querySelector('p')
    const own = new WebSocket(settings.address)
    connection = own
    let wasOpen = false
    own.addEventListener('message', ({ data }) => {
      draw(JSON.parse(data))
      if (wasOpen) return
      wasOpen = true
      line.textContent = ''
      document.title = 'Bots browser connected'
      tell('ready')
    })
    own.addEventListener('close', () => {
      line.textContent = 'The connection was lost.'
      document.title = 'Bots browser disconnected'
      if (isSecondTry && !wasOpen) return tell('error', 'The connection to the browser was lost.')
      tell('loading')
      setTimeout(connect, 1000, true)
    })
  }

  window.setBrowserInteractive = (value) => { isInteractive = value }
  window.getBrowserPreview = () => canvas.toDataURL('image/png')
  function click({ clientX, clientY }) {
    const shown = canvas.getBoundingClientRect()
    const scale = canvas.width / shown.width
    send({ type: 'click', x: (clientX - shown.left) * scale, y: (clientY - shown.top) * scale })
  }
  canvas.addEventListener('mousedown', click)

  // One finger taps, two zoom and move the picture.
  const longestTap = 10
  const zoom = { scale: 1, x: 0, y: 0 }
  let tap, grip
  function zoomTo(next) {
    const scale = Math.min(Math.max((zoom.scale * next.span) / grip.span, 1), 6)
    const move = (axis) => scale > 1 ? next[axis] - ((grip[axis] - zoom[axis]) * scale) / zoom.scale : 0
    Object.assign(zoom, { x: move('x'), y: move('y'), scale })
    document.body.style.transform = 'translate(' + zoom.x + 'px, ' + zoom.y + 'px) scale(' + scale + ')'
  }
  function touch(event) {
    // The phone's keyboard belongs to a field outside, which would lose it.
    event.preventDefault()
    const [one, two] = event.touches
    const gripped = two && {
      x: (one.clientX + two.clientX) / 2,
      y: (one.clientY + two.clientY) / 2,
      span: Math.hypot(one.clientX - two.clientX, one.clientY - two.clientY),
    }
    if (grip && gripped) zoomTo(gripped)
    grip = gripped
    const [finger] = event.changedTouches
    if (event.type === 'touchstart') tap = two ? undefined : finger
    else if (tap && Math.hypot(tap.clientX - finger.clientX, tap.clientY - finger.clientY) > longestTap) tap = undefined
    if (event.type === 'touchend' && tap) click(tap)
  }
  for (const type of ['touchstart', 'touchmove', 'touchend']) window.addEventListener(type, touch, { passive: false })
  const keys = { Backspace: 65288, Tab: 65289, Enter: 65293 }
  window.addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || !isInteractive) return
    if (event.key in keys) send({ type: 'key', key: keys[event.key] })
    else if (event.key.length === 1) send({ type: 'text', text: event.key })
    else return
    event.preventDefault()
  })
  // The phone app embeds this page and speaks to it by messages.
  window.addEventListener('message', ({ source, data }) => {
    const command = source === parent && parent !== window && data?.browserCommand
    if (!command) return
    if (command.type === 'interactive') window.setBrowserInteractive(command.value === true)
    else if (command.type === 'text') send({ type: 'text', text: command.text })
    else if (command.type === 'key') send({ type: 'key', key: command.key })
    else if (command.type === 'paste') paste(command.text)
  })

  connect(false)
</script>
`
}
