import type { PackName, PackSize } from '@core/language'

const modules = {
  en: { first: () => import('virtual:texts/first-en'), whole: () => import('virtual:texts/whole-en') },
  zh_Hans: { first: () => import('virtual:texts/first-zh_Hans'), whole: () => import('virtual:texts/whole-zh_Hans') },
  zh_Hant: { first: () => import('virtual:texts/first-zh_Hant'), whole: () => import('virtual:texts/whole-zh_Hant') },
  ja: { first: () => import('virtual:texts/first-ja'), whole: () => import('virtual:texts/whole-ja') },
}

/** The texts of one language. Each pack is a module of its own, which the build makes from the files beside this one. */
export const loadPack = async (name: PackName, size: PackSize) => (await modules[name][size]()).default
