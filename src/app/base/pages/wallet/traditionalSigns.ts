import { wordlist as traditional } from '@scure/bip39/wordlists/traditional-chinese.js'
import { wordlists } from '@core/keyCode'

/** Each simplified sign with what people also write for it. The traditional list has one form of each. */
const FURTHER =
  '历曆 发髮 干乾 复復複 台臺颱檯 只隻祇 里裏 面麵 系係繫 制製 松鬆 谷穀 钟鍾 范範 卷捲 冲沖 当噹 汇彙 ' +
  '获穫 尽儘 团糰 脏髒 注註 别彆 志誌 启啓 线綫 床牀 群羣 众衆 为爲 纤縴 回迴 借藉 克剋 困睏 蒙矇濛 ' +
  '曲麴 舍捨 术朮 苏甦囌 扎紮 致緻 朱硃 布佈 才纔 吊弔 冬鼕 恶噁 刮颳 合閤 胡鬍衚 家傢 姜薑 了瞭 累纍 ' +
  '千韆 签籤 秋鞦 托託 向嚮 须鬚 旋鏇 折摺 证証 峰峯 鸡鷄 污汙 效傚 吃喫 迹蹟 杯盃 并併 闲閑 秘祕 ' +
  '麻蔴 席蓆 炼鍊 药葯 赞讚 盐塩 烟菸 岩巖 欲慾 尝嚐 表錶 板闆 厘釐 淀澱 巨鉅 念唸 宁甯 墙墻 扇搧 ' +
  '疏疎 馆舘 录録 绿緑 说説 产産 真眞 卫衞 伪僞 叙敍 钩鈎 泛汎氾 雕鵰 棱稜 毁燬 闹鬨 梁樑 参蔘 骂駡 ' +
  '荡蕩 焰燄'
const further = new Map(FURTHER.split(' ').flatMap(([sign = '', ...forms]) => forms.map((form) => [form, sign])))

/** Words are simplified signs, but keyboards in Taiwan and Hong Kong write the traditional ones: the same list, place by place. */
export const simplified = (sign: string): string => wordlists.cn[traditional.indexOf(sign)] ?? further.get(sign) ?? sign
