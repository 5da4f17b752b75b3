// The desktop app opens this page with the address that waits for the session's tokens, and the person's e-mail.
const { backend, key } = document.querySelector('script[data-backend]').dataset
const given = new URLSearchParams(location.hash.slice(1))
const callback = given.get('callback') ?? ''
// Tokens go only to a program on this computer: a link from elsewhere must not lead them away.
const isCallback = /^http:\/\/127\.0\.0\.1:\d{1,5}\/callback\?state=[0-9a-f]{64}$/.test(callback)

const explanation = document.querySelector('#explanation')
const emailStep = document.querySelector('#email-step')
const codeStep = document.querySelector('#code-step')
const error = document.querySelector('#error')
let email = given.get('email') ?? ''

function showEmailStep() {
  explanation.textContent = 'We’ll send a code to your email.'
  codeStep.hidden = true
  emailStep.hidden = false
  emailStep.email.value = email
  emailStep.querySelector(email ? 'button' : 'input').focus()
}

function showCodeStep() {
  explanation.textContent = `We sent a 6-digit code to ${email}.`
  emailStep.hidden = true
  codeStep.hidden = false
  codeStep.reset()
  codeStep.code.focus()
}

async function ask(path, body) {
  const answer = await fetch(`${backend}/auth/v1${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', apikey: key },
    body: JSON.stringify(body),
  }).catch(() => {
    throw new Error('Tandelo can’t be reached. Check your connection and try again.')
  })
  if (answer.ok) return answer.json()
  if (answer.status === 429) throw new Error('Too many attempts. Ask for a new code and try again.')
  throw new Error(
    path === '/verify'
      ? 'That code is invalid or expired. Please try again.'
      : 'Could not send a code. Please try again.',
  )
}

/** A real form: the app accepts the tokens only from a page of this origin, and then sends the browser on. */
function deliver(tokens) {
  const form = document.createElement('form')
  form.method = 'post'
  form.action = callback
  for (const name of ['access_token', 'refresh_token']) {
    const field = document.createElement('input')
    field.type = 'hidden'
    field.name = name
    field.value = tokens[name]
    form.append(field)
  }
  document.body.append(form)
  form.submit()
}

/** One request at a time; what goes wrong is said below the form. */
function onSubmit(form, act) {
  form.addEventListener('submit', async (event) => {
    event.preventDefault()
    const button = form.querySelector('.primary')
    button.disabled = true
    error.textContent = ''
    try {
      await act()
    } catch (failure) {
      error.textContent = failure.message
    } finally {
      button.disabled = false
    }
  })
}

onSubmit(emailStep, async () => {
  email = emailStep.email.value.trim().toLowerCase()
  await ask('/otp', { email, create_user: true })
  showCodeStep()
})
onSubmit(codeStep, async () => {
  const token = codeStep.code.value.replace(/\D/g, '')
  deliver(await ask('/verify', { email, token, type: 'email' }))
})
document.querySelector('#other-email').addEventListener('click', () => {
  error.textContent = ''
  showEmailStep()
})

if (isCallback) showEmailStep()
else explanation.textContent = 'Open the Tandelo app on this computer and choose “Continue” there to sign in.'
