/*
 * Checks the Bibles and the search together, without setting up data of its own. A line of the
 * table gives a place, by the short names of CUVSO, and words from it for CUVSO, CUVTO and KJV in
 * that order. The first test looks up the place and the words in these three and gathers what is
 * missing; the second types lines with mistakes in them.
 */
import { expect, test } from 'vitest'
import { searchBibleVerses } from './bible-search.fixture'
import { getBibleBooks, getBibleVerses } from './bible-store'

/** A reading for every Sunday of a year, with words that somebody looks for in it. */
const readings = `
创 1:1-5|运行在水面上|運行在水面上|moved upon the face
赛 9:2-7|奇妙策士|奇妙策士|the Prince of Peace
弥 5:2-4|在犹大诸城中为小|在猶大諸城中為小|little among the thousands of Judah
路 2:8-14|在地上平安归与他所喜悦的人|在地上平安歸與他所喜悅的人|good will toward men
太 2:1-11|黄金、乳香、没药|黃金、乳香、沒藥|frankincense, and myrrh
可 1:9-15|当悔改，信福音|當悔改，信福音|repent ye, and believe
撒上 3:1-10|仆人敬听|僕人敬聽|thy servant heareth
拿 3:1-10|人不可尝什么|人不可嘗什麼|nor drink water
申 18:15-20|给你兴起一位先知|給你興起一位先知|Prophet from the midst of thee
赛 40:27-31|如鹰展翅上腾|如鷹展翅上騰|mount up with wings as eagles
王下 5:1-14|在约旦河里沐浴七回|在約旦河裏沐浴七回|dipped himself seven times
珥 2:12-17|撕裂心肠|撕裂心腸|rend your heart
创 9:8-17|把虹放在云彩中|把虹放在雲彩中|my bow in the cloud
创 17:1-7|全能的神|全能的神|the Almighty God
出 20:1-17|当孝敬父母|當孝敬父母|Honour thy father
民 21:4-9|制造一条铜蛇|製造一條銅蛇|a serpent of brass
耶 31:31-34|另立新约|另立新約|a new covenant
腓 2:5-11|反倒虚己|反倒虛己|of no reputation
可 16:1-8|他已经复活了|他已經復活了|he is risen
约 20:19-29|我的主！我的神！|我的主！我的神！|My Lord and my God
徒 2:1-13|舌头如火焰|舌頭如火焰|tongues like as of fire
诗 23:1-6|领我在可安歇的水边|領我在可安歇的水邊|beside the still waters
约 15:1-8|我是葡萄树|我是葡萄樹|I am the vine
约一 4:7-12|神就是爱|神就是愛|God is love
结 37:1-10|枯干的骸骨|枯乾的骸骨|O ye dry bones
赛 6:1-8|我在这里，请差遣我|我在這裏，請差遣我|Here am I; send me
申 5:12-15|守安息日为圣日|守安息日為聖日|Keep the sabbath day
创 3:8-15|你在哪里|你在哪裏|Where art thou
撒上 16:1-13|耶和华是看内心|耶和華是看內心|the LORD looketh on the heart
伯 38:1-11|你要如勇士束腰|你要如勇士束腰|Gird up now thy loins
哀 3:22-33|每早晨，这都是新的|每早晨，這都是新的|They are new every morning
摩 5:21-24|公义如江河滔滔|公義如江河滔滔|judgment run down as waters
弗 2:11-22|拆毁了中间隔断的墙|拆毀了中間隔斷的牆|middle wall of partition
王上 19:9-13|微小的声音|微小的聲音|a still small voice
出 16:2-15|我要将粮食从天降给你们|我要將糧食從天降給你們|rain bread from heaven
箴 3:1-8|专心仰赖耶和华|專心仰賴耶和華|Trust in the LORD with all thine heart
书 24:14-18|我和我家|我和我家|as for me and my house
歌 2:8-13|冬天已往|冬天已往|the winter is past
雅 2:14-18|信心若没有行为就是死的|信心若沒有行為就是死的|if it hath not works
箴 31:10-31|才德的妇人|才德的婦人|Who can find a virtuous woman
得 1:11-18|你往哪里去，我也往那里去|你往哪裏去，我也往那裏去|whither thou goest
斯 4:10-17|我若死就死吧|我若死就死吧|if I perish, I perish
创 2:18-24|骨中的骨|骨中的骨|bone of my bones
伯 19:23-27|我知道我的救赎主活着|我知道我的救贖主活着|my redeemer liveth
来 4:12-16|比一切两刃的剑更快|比一切兩刃的劍更快|sharper than any twoedged sword
传 3:1-8|凡事都有定期|凡事都有定期|To every thing there is a season
但 7:9-14|亘古常在者|亙古常在者|the Ancient of days
哈 3:17-19|虽然无花果树不发旺|雖然無花果樹不發旺|fig tree shall not blossom
罗 8:31-39|谁能使我们与基督的爱隔绝|誰能使我們與基督的愛隔絕|separate us from the love
太 6:25-34|先求他的国和他的义|先求他的國和他的義|seek ye first
玛 3:1-6|炼金之人的火|煉金之人的火|like a refiner's fire
启 21:1-6|看哪，我将一切都更新了|看哪，我將一切都更新了|I make all things new
`
  .trim()
  .split('\n')
  .map((line) => line.split('|'))

test('a year of readings is found by place and by word, in both scripts and in English', () => {
  // A book is found in the other versions by its position in this list, so the three must have the
  // same books in the same order.
  const shortNames = getBibleBooks('CUVSO').map((book) => book.BookAbbName)
  // Failures are gathered, so that one run names them all by version and place.
  const missing = readings.flatMap(([reference, ...words]) =>
    ['CUVSO', 'CUVTO', 'KJV']
      .filter((version, index) => {
        // '撒上 3:1-10' gives the name 撒上, chapter 3 and the verses 1 and 10. A line in another form
        // throws here.
        const [, name, chapter, first, last] = /^(\S+) (\d+):(\d+)-(\d+)$/.exec(reference)!
        const book = getBibleBooks(version)[shortNames.indexOf(name)]
        const passage = { chapter: Number(chapter), verseStart: Number(first), verseEnd: Number(last) }
        const verses = getBibleVerses({ version, book: book.BookName, ...passage })
        // 1:1-5 wants 5 - 1 + 1 = 5 rows. Verses joined into one row would make fewer and count as
        // missing.
        const isWhole = verses.length === passage.verseEnd - passage.verseStart + 1
        const { results } = searchBibleVerses(version, words[index], 50)
        // The words may stand elsewhere in the chapter, but it must be among the first 50 hits.
        return (
          !isWhole ||
          !results.some((hit) => hit.bookNumber === book.BookNumber && hit.chapter === passage.chapter)
        )
      })
      .map((version) => `${version} ${reference}`),
  )
  // Without the number beside it, a table that lost lines would pass just as well.
  expect([readings.length, missing]).toEqual([52, []])
})

// The first case has 申 for 神, which sounds the same, and the third says 上帝 for 神. '三位一体' must stay
// without a hit, however much is forgiven.
test.each([
  ['CUVSO', '申爱世人', ['约 3:16']],
  ['CUVSO', '我是道路、真理、生命', ['约 14:6']],
  ['CUVSO', '上帝爱世人', ['约 3:16']],
  ['CUVSO', '三位一体', []],
  ['KJV', 'the lord is my shephard', ['Ps 23:1']],
])('a slip of the keys or of the memory is forgiven in %s: "%s"', (version, typed, verses) => {
  const { total, results } = searchBibleVerses(version, typed)
  // The whole list is compared, so a further verse that is merely similar fails the test too.
  expect(results.map(({ bookAbbName, chapter, verse }) => `${bookAbbName} ${chapter}:${verse}`)).toEqual(
    verses,
  )
  expect(total).toBe(verses.length)
})
