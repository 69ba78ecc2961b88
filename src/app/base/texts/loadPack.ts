import type { PackName } from '@core/language'

const modules = {
  en: () => import('virtual:texts/en'),
  zh_Hans: () => import('virtual:texts/zh_Hans'),
  zh_Hant: () => import('virtual:texts/zh_Hant'),
  ja: () => import('virtual:texts/ja'),
}

/** The texts of one language. Each is a module of its own, which the build makes from the files beside this one. */
export const loadPack = async (name: PackName) => (await modules[name]()).default
