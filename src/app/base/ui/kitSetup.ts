import '../../../platform/translators'
import { setDefaultConfig, unstableSetRender } from 'antd-mobile'
import enUS from 'antd-mobile/es/locales/en-US'
import jaJP from 'antd-mobile/es/locales/ja-JP'
import zhCN from 'antd-mobile/es/locales/zh-CN'
import zhTW from 'antd-mobile/es/locales/zh-TW'
import { createRoot } from 'react-dom/client'
import { AppLanguage } from '@core/globals'

const locales: Record<string, typeof enUS> = { 'zh-Hans': zhCN, 'zh-Hant': zhTW, ja: jaJP }

setDefaultConfig({
  get locale() {
    return locales[AppLanguage.CurrentLanguage] ?? enUS
  },
})

// Without it the kit's dialogs stay invisible under React 19
unstableSetRender((node, container) => {
  const root = createRoot(container)
  root.render(node)
  return async () => root.unmount()
})
