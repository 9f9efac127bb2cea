/**
 * Turns a table of text into the list of Bible books when the module is loaded. Each row holds
 * four words with one space between them: the Chinese name and its short form, then the English
 * ones. Names that contain a space are written with an underscore, which is turned back after the
 * row has been split. A book's number is the place of its row, so the order of the rows is data,
 * too.
 */
interface BookNames {
  readonly name: string
  readonly shortName: string
}

export interface CanonicalBook {
  readonly number: number
  readonly chinese: BookNames
  readonly english: BookNames
}

/**
 * Moving or inserting a row renumbers all books after it: Genesis is 1 and 1 Samuel, in the ninth
 * row, is 9.
 */
const table = `
创世记 创 Genesis Gen
出埃及记 出 Exodus Exod
利未记 利 Leviticus Lev
民数记 民 Numbers Num
申命记 申 Deuteronomy Deut
约书亚记 书 Joshua Josh
士师记 士 Judges Judg
路得记 得 Ruth Ruth
撒母耳记上 撒上 1_Samuel 1_Sam
撒母耳记下 撒下 2_Samuel 2_Sam
列王纪上 王上 1_Kings 1_Kgs
列王纪下 王下 2_Kings 2_Kgs
历代志上 代上 1_Chronicles 1_Chr
历代志下 代下 2_Chronicles 2_Chr
以斯拉记 拉 Ezra Ezra
尼希米记 尼 Nehemiah Neh
以斯帖记 斯 Esther Esth
约伯记 伯 Job Job
诗篇 诗 Psalms Ps
箴言 箴 Proverbs Prov
传道书 传 Ecclesiastes Eccl
雅歌 歌 Song_of_Songs Song
以赛亚书 赛 Isaiah Isa
耶利米书 耶 Jeremiah Jer
耶利米哀歌 哀 Lamentations Lam
以西结书 结 Ezekiel Ezek
但以理书 但 Daniel Dan
何西阿书 何 Hosea Hos
约珥书 珥 Joel Joel
阿摩司书 摩 Amos Amos
俄巴底亚书 俄 Obadiah Obad
约拿书 拿 Jonah Jonah
弥迦书 弥 Micah Mic
那鸿书 鸿 Nahum Nah
哈巴谷书 哈 Habakkuk Hab
西番雅书 番 Zephaniah Zeph
哈该书 该 Haggai Hag
撒迦利亚书 亚 Zechariah Zech
玛拉基书 玛 Malachi Mal
马太福音 太 Matthew Matt
马可福音 可 Mark Mark
路加福音 路 Luke Luke
约翰福音 约 John John
使徒行传 徒 Acts Acts
罗马书 罗 Romans Rom
哥林多前书 林前 1_Corinthians 1_Cor
哥林多后书 林后 2_Corinthians 2_Cor
加拉太书 加 Galatians Gal
以弗所书 弗 Ephesians Eph
腓立比书 腓 Philippians Phil
歌罗西书 西 Colossians Col
帖撒罗尼迦前书 帖前 1_Thessalonians 1_Thess
帖撒罗尼迦后书 帖后 2_Thessalonians 2_Thess
提摩太前书 提前 1_Timothy 1_Tim
提摩太后书 提后 2_Timothy 2_Tim
提多书 多 Titus Titus
腓利门书 门 Philemon Phlm
希伯来书 来 Hebrews Heb
雅各书 雅 James Jas
彼得前书 彼前 1_Peter 1_Pet
彼得后书 彼后 2_Peter 2_Pet
约翰一书 约一 1_John 1_John
约翰二书 约二 2_John 2_John
约翰三书 约三 3_John 3_John
犹大书 犹 Jude Jude
启示录 启 Revelation Rev`

/** The 66 books in their order, as Chinese and English Bibles usually name them. */
export const bibleBooks: readonly CanonicalBook[] = table
  .trim()
  .split('\n')
  .map((line, index) => {
    // Splitting has to come before the underscores are replaced: '1_Samuel' must still be one word
    // then, or the English short name would be read from the wrong place.
    const [chinese, chineseShort, english, englishShort] = line
      .split(' ')
      .map((word) => word.replaceAll('_', ' '))
    return {
      number: index + 1,
      chinese: { name: chinese, shortName: chineseShort },
      english: { name: english, shortName: englishShort },
    }
  })
