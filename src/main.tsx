import { _t } from '@core/globals'

const root = document.getElementById('root')! // shows the splash until the app is ready

function showFailure(reason: unknown): void {
  const again = _t?.('common.tryAgain')
  const box = document.createElement('main')
  const text = document.createElement('p')
  const button = document.createElement('button')
  box.className = 'splash'
  text.setAttribute('role', 'alert')
  text.textContent = reason instanceof Error ? reason.message : String(reason)
  button.textContent = again && again !== 'common.tryAgain' ? again : 'Try again' // its texts may be missing, too
  button.addEventListener('click', () => location.reload())
  box.append(text, button)
  root.replaceChildren(box)
}

try {
  const { start } = await import('@core/start')
  await start()
  const { drawRoot } = await import('@app/base/ui/root') // screens read services while they load
  drawRoot(root)
} catch (error) {
  console.error('Init error: ', error)
  showFailure(error)
}
