const [ink, sub, sub2, accent, ground, line] = ['#10212b', '#566670', '#63727c', '#0b7285', '#f2f4f6', '#e4e9ec']

/** This build's colours and shapes. Every pair of text and ground has a contrast of at least 4.5. */
export const theme = {
  ThemeColor: accent,
  LinkTextColor: accent,
  PageInformationViewColor: '#e3f0f2', // behind icons, chosen rows, information blocks
  Page: {
    BGColor: ground,
    TitleColor: ink,
    TextColor: ink,
    SubTextColor: sub,
    Sub2TextColor: sub2,
    SplitLineColor: line,
    WarningColor: '#c2343a',
  },
  SubView: { BGColor: '#fff', BorderRadius: '16px' }, // cards
  NavigationBar: { Height: '52px', Title: '#fff', BGColor: 'linear-gradient(165deg, #164b58, #0b2731 85%)' },
  Button: {
    BGColor: accent,
    TextColor: '#fff',
    DisableBGColor: '#dde3e7',
    DisableTextColor: sub,
    BorderRadius: '14px',
    ActiveOpacity: '.7',
  },
  LightGryButtonBGColor: line, // second buttons
  LightGryButtonTextColor: ink,
  ReceiptButtonColor: 'rgb(255 255 255 / 14%)', // on the deep header
  MappingButtonColor: 'rgb(255 255 255 / 14%)',
  PaymentButtonColor: '#fff',
  TextInput: { BGColor: ground },
  Prompt: { BGColor: '#fff', BorderRadius: '20px' },
  Toast: { BGColor: 'rgb(16 33 43 / 92%)', BorderRadius: '12px' },
  TabBarBGColor: '#fff',
  TabBarTextColor: sub2,
  TabBarTextColorHL: accent,
  QRCode: { BGColor: '#fff', CodeColor: ink },
  SendTxTextColor: ink,
  ReceiptTxTextColor: '#1f7a3d',
  SelfTxTextColor: sub,
  PendingColor: '#8a5a00',
  TxValueColor: ink,
  TokenSymbolTextColor: sub,
}

const svg = (content: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 32 32">${content}</svg>`)}`

const avatar = (hue: number) =>
  svg(
    `<linearGradient id="g" x2="1" y2="1"><stop stop-color="hsl(${hue} 55% 62%)"/>` +
      `<stop offset="1" stop-color="hsl(${hue + 40} 60% 38%)"/></linearGradient>` +
      `<path fill="url(#g)" d="M0 0h32v32H0z"/>`,
  )

/** Pictures that models hand out, as addresses. */
export const images = {
  /** In the middle of QR codes. */
  logo: svg(
    '<circle cx="16" cy="16" r="16" fill="#d08a14"/>' +
      '<circle cx="16" cy="16" r="7.5" fill="none" stroke="#fff" stroke-width="3" stroke-linecap="round"' +
      ' pathLength="100" stroke-dasharray="74 26" transform="rotate(-8 16 16)"/>' +
      '<circle cx="21.4" cy="10.6" r="2.4" fill="#fff"/>',
  ),
  avatar: Array.from({ length: 12 }, (_, i) => avatar(i * 30)),
  dappGame: { fomo3d: avatar(20), guessMe: avatar(140), sushi: avatar(260) },
}
