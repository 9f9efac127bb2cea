/** Names and words of the church that browsers take for several words. */
const WORDS = [
  '亚伯拉罕 亚伯兰 以利亚 以利沙 以西结 西番雅 撒迦利亚 以斯拉 末底改 以马内利 哈利路亚 哈利路亞 加利利 撒玛利亚 撒马利亚',
  '彼拉多 安得烈 巴多罗买 马利亚 亚居拉 百基拉 哥林多 以弗所 帖撒罗尼迦 各各他 歌利亚 押沙龙 罗波安 耶罗波安 希西家 约西亚',
  '亞伯拉罕 亞伯蘭 以利亞 以西結 撒迦利亞 以馬內利 撒瑪利亞 撒馬利亞 巴多羅買 馬利亞 亞居拉 帖撒羅尼迦 歌利亞 押沙龍',
  '羅波安 耶羅波安 約西亞 启示录 啟示錄 救赎主 救贖主 独生子 獨生子 独生爱子 獨生愛子 万军之耶和华 萬軍之耶和華',
  '西奈山 橄榄山 橄欖山 约旦河 約旦河 迦南地 祭司长 祭司長 赎罪祭 贖罪祭 逾越节 逾越節 五旬节 五旬節',
  '弟兄姊妹 主日学 主日學 祷告会 禱告會 诗班 詩班 圣诞节 聖誕節 复活节 復活節 受难日 受難日 感恩节 感恩節',
]

const KNOWN = new RegExp(WORDS.join(' ').split(' ').join('|'), 'g')

/** The places in a text at which one of these words would be torn. */
export function findInnerPlaces(text: string): ReadonlySet<number> {
  const places = new Set<number>()
  for (const { index, 0: word } of text.matchAll(KNOWN)) {
    for (let inside = 1; inside < word.length; inside++) places.add(index + inside)
  }
  return places
}
