/**
 * Turns a compact text table into the list of Bible books, with chapter counts and names in
 * Chinese and English. A book's number isn't written in the table but follows from its place
 * there, so the order of the lines is part of the data. The list is built once, when the module is
 * loaded.
 */
export interface CanonBook {
  readonly number: number
  readonly chapterCount: number
  readonly chinese: BookNames
  readonly english: BookNames
}

interface BookNames {
  readonly name: string
  readonly shortName: string
}

/** The 66 books in their order: chapters, Chinese names, English names. */
const table = `
50 创世记 创 Genesis Gen
40 出埃及记 出 Exodus Exod
27 利未记 利 Leviticus Lev
36 民数记 民 Numbers Num
34 申命记 申 Deuteronomy Deut
24 约书亚记 书 Joshua Josh
21 士师记 士 Judges Judg
4 路得记 得 Ruth Ruth
31 撒母耳记上 撒上 1_Samuel 1_Sam
24 撒母耳记下 撒下 2_Samuel 2_Sam
22 列王纪上 王上 1_Kings 1_Kgs
25 列王纪下 王下 2_Kings 2_Kgs
29 历代志上 代上 1_Chronicles 1_Chr
36 历代志下 代下 2_Chronicles 2_Chr
10 以斯拉记 拉 Ezra Ezra
13 尼希米记 尼 Nehemiah Neh
10 以斯帖记 斯 Esther Esth
42 约伯记 伯 Job Job
150 诗篇 诗 Psalms Ps
31 箴言 箴 Proverbs Prov
12 传道书 传 Ecclesiastes Eccl
8 雅歌 歌 Song_of_Songs Song
66 以赛亚书 赛 Isaiah Isa
52 耶利米书 耶 Jeremiah Jer
5 耶利米哀歌 哀 Lamentations Lam
48 以西结书 结 Ezekiel Ezek
12 但以理书 但 Daniel Dan
14 何西阿书 何 Hosea Hos
3 约珥书 珥 Joel Joel
9 阿摩司书 摩 Amos Amos
1 俄巴底亚书 俄 Obadiah Obad
4 约拿书 拿 Jonah Jonah
7 弥迦书 弥 Micah Mic
3 那鸿书 鸿 Nahum Nah
3 哈巴谷书 哈 Habakkuk Hab
3 西番雅书 番 Zephaniah Zeph
2 哈该书 该 Haggai Hag
14 撒迦利亚书 亚 Zechariah Zech
4 玛拉基书 玛 Malachi Mal
28 马太福音 太 Matthew Matt
16 马可福音 可 Mark Mark
24 路加福音 路 Luke Luke
21 约翰福音 约 John John
28 使徒行传 徒 Acts Acts
16 罗马书 罗 Romans Rom
16 哥林多前书 林前 1_Corinthians 1_Cor
13 哥林多后书 林后 2_Corinthians 2_Cor
6 加拉太书 加 Galatians Gal
6 以弗所书 弗 Ephesians Eph
4 腓立比书 腓 Philippians Phil
4 歌罗西书 西 Colossians Col
5 帖撒罗尼迦前书 帖前 1_Thessalonians 1_Thess
3 帖撒罗尼迦后书 帖后 2_Thessalonians 2_Thess
6 提摩太前书 提前 1_Timothy 1_Tim
4 提摩太后书 提后 2_Timothy 2_Tim
3 提多书 多 Titus Titus
1 腓利门书 门 Philemon Phlm
13 希伯来书 来 Hebrews Heb
5 雅各书 雅 James Jas
5 彼得前书 彼前 1_Peter 1_Pet
3 彼得后书 彼后 2_Peter 2_Pet
5 约翰一书 约一 1_John 1_John
1 约翰二书 约二 2_John 2_John
1 约翰三书 约三 3_John 3_John
1 犹大书 犹 Jude Jude
22 启示录 启 Revelation Rev`

/**
 * The table begins with a line break. Without trim that empty line would become book 1 with 0
 * chapters, and the number of every real book would be one too high.
 */
export const canon: readonly CanonBook[] = table
  .trim()
  .split('\n')
  .map((line, index) => {
    // Spaces separate the columns, so a space within a name is written as an underscore and put
    // back after the split. The ninth line gives number 9, 31 chapters, "1 Samuel" and "1 Sam".
    const [chapters, ...names] = line.split(' ').map((word) => word.replaceAll('_', ' '))
    return {
      number: index + 1,
      chapterCount: Number(chapters),
      chinese: { name: names[0], shortName: names[1] },
      english: { name: names[2], shortName: names[3] },
    }
  })
