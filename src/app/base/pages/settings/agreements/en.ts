import { AppConfig, BlockchainDef } from '@core/globals'
import type { Agreement } from '.'

export const userAgreement: Agreement = {
  protocolText: [
    {
      title: 'What this app is',
      items: [
        'OKUWallet keeps the keys of your coins on your phone and signs payments with them. It is a tool, not a bank: nobody but you holds your coins, and nobody but you can move them.',
        'By using the app you accept this agreement. If you do not accept it, please do not use the app.',
      ],
    },
    {
      title: 'Your backup words and passwords',
      items: [
        'Your backup words and your wallet password together are your coins. Write both down, and keep them in two places where nobody else finds them.',
        'We do not know them and cannot restore them. If you lose them, the coins are lost for good. Whoever learns them can take everything.',
        'Only this app asks for them, on your phone. We never do, by phone, mail or chat: whoever does is trying to rob you.',
      ],
    },
    {
      title: 'Payments',
      items: [
        'A payment that the network has accepted cannot be taken back. Check address, amount and network before you sign.',
        'The networks charge fees. The app suggests a fee; a low one may leave a payment waiting for a long time.',
        'Amounts, prices and the state of payments come from servers of the networks and may be late or incomplete.',
      ],
    },
    {
      title: 'Services of others',
      items: [
        'Web pages, exchange partners and contracts that you open from the app belong to others. They have their own terms, and you deal with them at your own risk.',
      ],
    },
    {
      title: 'Your duties',
      items: [
        'Obey the laws that apply to you, taxes included. Do not use the app for fraud, money laundering or any other crime.',
        'Keep your phone and the app up to date, and protect the phone with a lock.',
      ],
    },
    {
      title: 'Liability',
      items: [
        'Coins can lose their value. Software and networks can fail. As far as the law allows, we are not liable for losses from lost or stolen keys, wrong addresses, faults of networks or services of others.',
        'We may change this agreement. The text in the app is the one that holds.',
      ],
    },
  ],
}

export const privacyPolicy: Agreement = {
  illustrate: 'Your keys stay on your phone. This page says what else the app keeps, and what it sends to whom.',
  protocolText: [
    {
      title: 'What stays on your phone',
      items: [
        'Your backup words are stored on this phone, enciphered with your wallet password. The password itself is stored only if you switch on biometric payment. Neither leaves the phone.',
        'Wallet names, settings and the list of your payments are stored here too. Whoever clears the data of this app or of the browser, or removes the app, deletes all of it, the wallets included: then only backup words and password bring them back.',
      ],
    },
    {
      title: 'What the app sends',
      items: [
        'To show balances and payments, the app asks servers about your addresses. These servers see the addresses, an identifier of the wallet and the IP address of your phone.',
        'Signed payments go to the networks, where everybody can read them for ever.',
        'To show what coins are worth, the app asks another server. It sees the IP address of your phone, but no address of your wallets.',
        'The app asks the exchange service what you can claim there, and so tells it the Ethereum addresses of your wallets. When you exchange coins or look at your orders, the service also gets the amounts, an identifier of the wallet and its other addresses.',
        'Pictures of NFTs come from servers that their makers have chosen, and anybody can send you an NFT. When the app shows you one, its server sees the IP address of your phone.',
        'A receive code can ask that its payment be reported, for instance to a shop. You read to whom before you send. That server then sees the payment and the IP address of your phone.',
        AppConfig.isSupportDUDWallet &&
          'The words of a card wallet are kept by the card server, enciphered with the card password.',
        AppConfig.isSupportChain(BlockchainDef.CHAIN_NAME.Monero) &&
          'For Monero, a server gets the key that shows your payments, but not the one that spends.',
      ],
    },
    {
      title: 'What the app asks you for',
      items: [
        'The camera reads QR codes. Its pictures are neither stored nor sent.',
        'Biometrics unlock your wallet password on this phone. The app never sees your fingerprint or your face.',
        'NFC and Bluetooth connect key cards and offline devices that you use yourself.',
        'You can refuse each of them. Only what needs it will then not work.',
      ],
    },
    {
      title: 'Pages of others',
      items: [
        'A web page that you open in the app sees what any page sees in a browser, and the addresses that you share with it. Its own privacy policy applies.',
      ],
    },
  ],
}
