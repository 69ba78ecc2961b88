document.getElementById('root')!.textContent = 'OKUWallet'
