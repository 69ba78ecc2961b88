import { _t, AppLanguage } from '@core/globals'

const root = document.getElementById('root')! // shows the splash until the app is ready

/** In place of the page's own words, which show at once when a part of the app has not come. */
function showFailure(reason: string): void {
  const box = document.createElement('main')
  const text = document.createElement('p')
  const button = document.createElement('button')
  box.className = 'splash'
  box.lang = AppLanguage.textLanguage
  text.setAttribute('role', 'alert')
  text.textContent = reason
  button.textContent = _t('common.tryAgain')
  button.addEventListener('click', () => location.reload())
  box.append(text, button)
  root.replaceChildren(box)
  // A tab that nobody saw couldn't ask another one for the wallet
  if (document.hidden) document.addEventListener('visibilitychange', () => location.reload())
}

try {
  const { start } = await import('@app/start')
  const reason = await start()
  if (reason) showFailure(reason)
  else {
    const { drawRoot } = await import('@app/base/ui/root') // screens read services while they load
    drawRoot(root)
  }
} catch (error) {
  console.error('Init error: ', error)
  root.querySelector('.splash')?.classList.add('failed')
  root.querySelector('.splash i')?.remove()
}
