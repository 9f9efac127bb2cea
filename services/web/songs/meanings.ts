/**
 * Words that mean much the same where songs are chosen for a service, one meaning a line, in Chinese and English.
 * They let a question find a song that says it in other words. A meaning that stands in nearly every song begins
 * with "~" and counts for less.
 */
const table = `
~神, 上帝, 耶和华, 天父, 父神, god, lord, jehovah, almighty
~耶稣, 基督, 救主, 主耶稣, 弥赛亚, 以马内利, jesus, christ, saviour, savior, messiah, emmanuel
~赞美, 颂赞, 称颂, 颂扬, 歌颂, 哈利路亚, praise, hallelujah, alleluia, magnify, extol, laud
敬拜, 崇拜, 敬奉, 俯伏, 屈膝, 下拜, worship, adore, adoration, bow down, kneel
圣灵, 圣灵降临, 五旬节, 保惠师, 灵火, 充满我, holy spirit, holy ghost, pentecost, comforter, spirit of god
三一, 三位一体, 三位合一, 圣父圣子圣灵, trinity, triune, three persons
圣洁, 圣哉, 纯洁, 清心, 洁净, 成圣, holy, holiness, pure, purity, sanctify, clean heart
荣耀, 荣光, 尊荣, 威荣, 归荣耀, glory, glorious, glorify, honour, honor
威严, 君王, 王权, 宝座, 掌权, 统治, 万王之王, 加冕, 冠冕, majesty, king, throne, reign, kingdom, crown, crown him, sovereign
全能, 大能, 能力, 权能, 伟大, 奇事, 奇妙作为, might, mighty, power, powerful, great, greatness, wonders
创造, 造物, 天地, 大自然, 自然界, 星宿, 山川, 海洋, 花草, 鸟, creation, creator, nature, earth, sky, stars, mountains, sea, birds, flowers
信实, 可靠, 不改变, 永不改变, 守约, 应许, faithful, faithfulness, unchanging, promise, covenant
慈爱, 神的爱, 主爱, 大爱, 爱我, 深爱, 被爱, love, loving kindness, lovingkindness, beloved, charity
恩典, 恩惠, 恩赐, 蒙恩, 施恩, 白白, grace, gracious, favour, favor, undeserved
怜悯, 同情, 慈悲, 施怜悯, 求怜悯, mercy, merciful, pity, compassion, kyrie
赦免, 饶恕, 原谅, 宽恕, 赦罪, 罪得赦, forgive, forgiveness, pardon, forgiven
罪, 罪人, 过犯, 罪孽, 亏欠, 软弱跌倒, sin, sins, sinner, guilt, transgression
悔改, 认罪, 忏悔, 回头, 归回, 浪子, 痛悔, 转向神, 浪子回头, 离家, 离家出走, 回家, 洗净我, repent, repentance, confess, confession, return, prodigal, contrite
救恩, 救赎, 得救, 拯救, 救了我, 赎回, 重价, 买赎, salvation, saved, save, redeem, redeemer, redemption, rescue, ransom, bought
十字架, 十架, 各各他, 加略山, 钉死, 受难, 受苦, 荆棘, 受难日, 受难节, cross, calvary, golgotha, crucified, crucifixion, passion, good friday, thorns, suffering
宝血, 流血, 血, 羔羊, 献祭, 牺牲, 赎罪祭, blood, lamb, sacrifice, fountain filled, atonement
复活, 活着, 坟墓, 空坟墓, 胜过死亡, 复活节, 死里复活, risen, resurrection, easter, arose, tomb, grave, lives again
升天, 右边, 升上高天, ascension, ascended, right hand
再来, 主再来, 再临, 末日, 号筒, 警醒等候, 等候主来, 审判, second coming, come again, return of christ, trumpet, last day, judgment, watch and wait
降生, 圣诞, 圣诞节, 马槽, 伯利恒, 平安夜, 牧羊人, 博士, 婴孩, 童女, 宝宝, 婴儿, christmas, nativity, manger, bethlehem, silent night, shepherds, born, virgin, noel, infant
将临, 盼望救主, 待降, 预备主道, advent, long expected, prepare the way
天使, 天军, 撒拉弗, 基路伯, angel, angels, seraphim, cherubim, heavenly host
天家, 天堂, 天国, 天上, 永恒, 永生, 故乡, 家乡, 彼岸, 新耶路撒冷, heaven, home, eternal life, eternity, paradise, beyond the river, new jerusalem, golden shore
死亡, 离世, 去世, 丧礼, 葬礼, 追思, 安息主怀, 哀悼, 丧亲, 怀念, 告别, death, die, funeral, burial, memorial, mourning, bereaved, passed away
忧伤, 悲伤, 流泪, 眼泪, 痛苦, 难过, 心碎, 哭泣, 伤心, sorrow, grief, tears, sad, pain, weep, broken heart, cry
安慰, 抚慰, 慰藉, 擦干眼泪, 医治伤痛, comfort, console, solace, consolation
患难, 苦难, 试炼, 困难, 艰难, 逆境, 风浪, 风暴, 风雨, 危险, 难关, trouble, trial, trials, hardship, storm, tempest, danger, adversity, affliction, difficult
惧怕, 害怕, 恐惧, 惊慌, 不要怕, 胆怯, 惊恐, fear, afraid, anxious, terror, dread
忧虑, 焦虑, 挂虑, 烦恼, 操心, 压力, 担心, 愁烦, 失眠, 睡不着, 失业, 紧张, 心烦, worry, anxiety, cares, stress, burdened mind, anxious, worried, sleepless
重担, 劳苦, 疲乏, 疲倦, 劳累, 困倦, 担子, 很累, 太累, 没有力量, 没有力气, 软弱无力, burden, heavy laden, weary, tired, exhausted
孤单, 孤独, 寂寞, 无人陪伴, 被离弃, 无助, 没有人理解, 没人理解, 没有朋友, 一个人, lonely, loneliness, alone, forsaken, abandoned, helpless
平安, 和平, 平静, 宁静, 安宁, 安稳, 安然, peace, calm, still, stillness, quiet, tranquil, be still
安息, 歇息, 休息, 安歇, 主日, 安息日, rest, repose, sabbath, lords day, sunday
喜乐, 欢喜, 快乐, 高兴, 欢呼, 欢欣, 欢乐, 欢庆, joy, joyful, rejoice, happy, happiness, glad, gladness, delight, celebrate
感谢, 感恩, 谢恩, 谢谢, 数算恩典, 感谢神, 感恩节, thank, thanks, thankful, thanksgiving, gratitude, grateful, count your blessings
收割, 丰收, 庄稼, 收成, 五谷, 撒种, harvest, crops, sheaves, sow, sowing, reap
祝福, 赐福, 福分, 蒙福, 福气, 祝祷, bless, blessing, blessed, benediction
差遣, 散会, 结束, 离别, 再会, 再见, 分别, 殿乐, 闭会, 差派, dismissal, closing, farewell, parting, until we meet, sending, goodbye, benediction hymn
开场, 宣召, 进入敬拜, 聚集, 来敬拜, 序乐, 进殿, 进入他的门, 召聚, call to worship, opening, gather, gathering, come let us, enter his gates
早晨, 清晨, 晨曦, 黎明, 晨祷, 破晓, 早上, morning, dawn, sunrise, daybreak, awake
晚上, 傍晚, 黄昏, 夜晚, 夜间, 晚祷, 日落, 夕阳, 睡前, evening, night, sunset, eventide, dusk, sleep, nightfall
新年, 岁首, 岁末, 年终, 除夕, 元旦, 一年, 岁月, new year, year end, years, ages past
时间, 世代, 历代, 万代, 永远, 从亘古, time, generations, everlasting, forever, ages
祷告, 祈祷, 祈求, 代求, 恳求, 呼求, 祷告会, 求告, 倾心吐意, pray, prayer, intercession, plead, call upon, supplication, prayer meeting
信心, 相信, 信靠, 信赖, 仰望, 倚靠, 依靠, 交托, 信任, faith, trust, believe, rely, lean, lean on, depend, confidence
怀疑, 疑惑, 挣扎, 不明白, 迷惘, doubt, doubts, question, struggle, wonder why
盼望, 希望, 指望, 期盼, 等候, 等候神, hope, hopeful, wait, waiting, expectation
确据, 确信, 知道得救, 保证, 稳固, 站稳, 根基, 房角石, 磐石, assurance, certain, sure, foundation, cornerstone, rock, solid, firm, anchor
避难所, 避难, 堡垒, 保障, 坚固保障, 盾牌, 山寨, 高台, 藏身, 遮蔽, 荫庇, refuge, fortress, shield, stronghold, shelter, hide, hiding place, tower, bulwark
保护, 看顾, 保守, 眷顾, 护卫, 膀臂, 翅膀, 怀抱, protect, protection, keep, care, guard, watch over, wings, arms, safe
引导, 带领, 引领, 领我, 指引, 前路, 方向, 道路, 迷路, 向导, guide, lead, leads, led, guidance, direction, way, path, pilot, pilgrim
牧人, 牧者, 好牧人, 羊, 羊群, 青草地, 溪水, 水边, 迷羊, 死荫, 死荫幽谷, 幽谷, shepherd, sheep, flock, green pastures, still waters, fold, lost sheep, valley of the shadow
同在, 同住, 同行, 陪伴, 不离开, 不撇弃, 与我同在, presence, abide, with me, walk with, near, nearness, companion, never leave
亲近, 更近, 靠近, 亲密, 渴慕, 切慕, 渴想, 寻求, 寻见, closer, draw near, nearer, longing, thirst, seek, desire, intimacy
朋友, 良友, 好友, 知心, friend, friendship, friends
跟随, 跟从, 门徒, 背起十架, 脚踪, 顺从, 顺服, 听命, 遵行, 听从, follow, disciple, footsteps, obey, obedience, submit, submission, thy will
奉献, 献上, 献身, 摆上, 全然奉献, 降服, 委身, 献给主, 立志, 一切献上, 交给主, 交给神, 完全交托, surrender, consecrate, consecration, offer, offering, give myself, commit, dedication, i give, yield, all to jesus, give everything, everything to god, everything to jesus, give all, my all
金钱, 捐献, 十分之一, 管家, 收奉献, 财物, 慷慨, stewardship, tithe, money, collection, treasure, gifts, generous
服事, 服侍, 事奉, 服务, 做工, 作工, 工作, 工人, serve, service, servant, work, labour, labor, worker, minister
宣教, 传福音, 传扬, 福音, 报好消息, 万民, 万国, 普天下, 差传, 见证人, 布道, 传道, mission, missions, gospel, evangelism, nations, tell the story, proclaim, good news, witness, go ye, missionary
见证, 分享, 我的故事, 经历神, 述说, testimony, testify, my story, tell
慕道, 呼召, 邀请, 来就耶稣, 决志, 叩门, 敲门, 接受耶稣, 回应呼召, 初信, invitation, come to jesus, altar call, knocking, decide, accept christ, just as i am, seeker, calling
洗礼, 受洗, 受浸, 浸礼, 重生, 新生命, 新造的人, 刚信主, 刚刚信主, 初信, baptism, baptise, baptize, baptized, born again, new life, new birth, new creation
圣餐, 主餐, 擘饼, 饼和杯, 杯, 筵席, 纪念主, 掰饼, communion, lords supper, eucharist, bread, wine, cup, table, feast, remember me
圣经, 神的话, 话语, 道, 律法, 诫命, 经文, 读经, 真理, 脚前的灯, bible, word, scripture, law, commandments, truth, holy book, word of god
光, 亮光, 光明, 照亮, 明灯, 发光, 世上的光, 灯, 黑暗, 黑夜, 幽暗, light, shine, lamp, bright, darkness, dark, lighthouse, beam
教会, 圣徒, 身体, 肢体, 神的家, 圣殿, 献堂, 会堂, 锡安, church, saints, body of christ, house of god, temple, zion, congregation, dedication of a church
合一, 同心, 团契, 弟兄姊妹, 弟兄, 彼此相爱, 相交, 和睦, unity, one body, fellowship, brothers, sisters, love one another, together, bind, communion of saints
家庭, 家人, 父母, 母亲, 父亲, 母亲节, 父亲节, 孩子, 儿女, 家, family, mother, father, parents, household, children at home
儿童, 小孩, 小朋友, 孩童, 主日学, 少年, 孩子, 孩子们, 幼儿, children, child, kids, little ones, sunday school
青年, 年轻人, 青少年, 学生, 毕业, youth, young, students, graduation
年老, 老人, 年长, 白发, 老年, 敬老, old age, elderly, grey hairs, aged
婚礼, 结婚, 婚姻, 夫妻, 新郎, 新妇, 爱情, 婚宴, 新人, wedding, marriage, bride, bridegroom, couple
疾病, 生病, 病人, 医治, 医院, 康复, 探访, 健康, 得医治, 病中, 手术, 癌症, 住院, 病床, 病痛, 探病, sick, sickness, heal, healing, illness, hospital, health, physician, cure, cancer, surgery
贫穷, 穷人, 饥饿, 怜恤穷人, 公义, 正义, 公平, 受压迫, 难民, poor, hungry, justice, oppressed, needy, righteousness, refugees
国家, 祖国, 民族, 社会, 城市, 为国祷告, 执政, country, nation, homeland, city, land, government, society
战争, 争战, 精兵, 军队, 打仗, 仇敌, 魔鬼, 撒但, 属灵争战, 军装, 兵器, 试探, 引诱, 战士, 士兵, war, battle, soldier, soldiers, army, enemy, devil, satan, fight, armour, armor, temptation
得胜, 胜利, 凯歌, 凯旋, 夸胜, 胜过, victory, triumph, conquer, overcome, victorious, conqueror
勇敢, 刚强, 壮胆, 坚强, 力量, 加力, 坚持, 忍耐, 恒心, 到底, 鼓励, 打气, 加油, 不放弃, courage, brave, strong, strength, bold, endure, perseverance, persevere, patience, steadfast
自由, 释放, 捆绑, 锁链, 枷锁, 脱离, free, freedom, liberty, chains, captive, prison, deliver, released
谦卑, 谦和, 柔和, 温柔, 卑微, 骄傲, 虚心, humble, humility, meek, gentle, lowly, pride, proud
智慧, 明白, 教导, 学习, 聪明, wisdom, wise, teach, learn, understand, understanding
生命, 活出, 一生, 人生, 生活, 短暂, 虚空, 世界虚空, life, living, live, vanity, lifetime, fleeting
日用饮食, 供应, 预备, 需要, 缺乏, 不致缺乏, 丰富, 充足, 够用, provide, provision, supply, need, want, daily bread, enough, abundance
心, 内心, 改变我的心, 更新, 复兴, 火热, 挑旺, 奋兴, heart, renew, revive, revival, fire, kindle, revive us
名字, 圣名, 尊名, 耶稣的名, 宝贵名字, name, holy name, name of jesus, precious name
唱歌, 歌唱, 唱诗, 新歌, 音乐, 琴, 弹琴, 诗歌, sing, song, singing, music, harp, melody, new song
水, 活水, 江河, 泉源, 雨, 甘霖, 干渴, 河, water, living water, river, fountain, rain, showers, spring, streams
海, 船, 航行, 波涛, 港口, 水手, 领航, ship, sail, waves, harbour, harbor, sailor, ocean, billows
花, 玫瑰, 百合, 花园, 园子, 园中, 清香, rose, lily, garden, dew, valley
旅程, 旷野, 天路, 客旅, 寄居, 奔跑, 赛程, 长途, 走过, 流浪, journey, wilderness, desert, pilgrimage, stranger, run the race, wandering, travel, jordan
瞎眼, 看见, 眼睛, 眼目, 得看见, blind, see, sight, eyes, vision
失丧, 迷失, 寻找, 寻回, 找到, 失而复得, 离家出走, 走失, lost, found, wander, astray
客西马尼, 园中祷告, 犹大, 最后晚餐, 濯足, 洗脚, 棕枝主日, 和散那, 骑驴, gethsemane, maundy thursday, palm sunday, hosanna, donkey, palms
大斋期, 预苦期, 四十天, 禁食, 蒙灰日, lent, fasting, forty days, ash wednesday
马利亚, 尊主颂, 西面, mary, magnificat, simeon, nunc dimittis
以色列, 摩西, 出埃及, 红海, 亚伯拉罕, 雅各, 天梯, israel, moses, exodus, red sea, abraham, jacob, ladder
诗篇, 大卫, psalm, psalms, david, psalter
主祷文, 我们在天上的父, 信经, our father, lords prayer, creed
三一颂, 荣耀颂, 颂荣, doxology, gloria, gloria patri
`

/** The number of each word's meaning; a few words stand in more than one. */
export function readMeanings(normalise: (text: string) => string) {
  // A line's place in the table is its meaning's number, so the line breaks around the table have
  // to go first: without trim an empty line would take number 0 and push each meaning up by one.
  // An empty line within the table isn't left out and would take a number too. Numbers hold only
  // for this text: a line put in at the top moves those below it, so numbers kept from an earlier
  // table no longer fit. A new meaning at the end leaves the others alone.
  const lines = table.trim().split('\n')
  const meaningsOf = new Map<string, number[]>()
  // entries() pairs each line with its index from 0, the same index that `weights` goes by below:
  // 神 is 0, 耶稣 1, 赞美 2, 敬拜 3. The lines are walked from top to bottom, which puts the numbers of a
  // word in rising order. Chinese and English words of a line get the same number, and that is
  // what lets a question in one language meet a song in the other.
  for (const [meaning, line] of lines.entries()) {
    // The mark has to come off before the split, or the first word of a marked line would go to
    // normalise as '~神' and, unless that drops the sign, not be found as 神. Given a string,
    // replace takes away just the first '~', which is enough for one mark at the start. Only the
    // plain comma parts words, not the Chinese one, so 'good friday' is handed on as one phrase,
    // and a comma at the end of a line would add an empty word.
    for (const word of line.replace('~', '').split(',')) {
      // Splitting leaves a space before each word but the first, as in ' 上帝', and normalise gets
      // it like that, so it has to deal with outer spaces itself. A lookup has to put its words
      // through the same function, or a word that stands in the table can still be missed. Words
      // that normalise makes equal share one entry, also across lines.
      const key = normalise(word)
      // Adds this meaning behind those the word has already, starting from an empty list the first
      // time. For 'anxious' that gives [32] and then [32, 33]; overwriting would keep just the
      // last line and lose fear. Repeats aren't looked for: if normalise makes two words of one
      // line equal, the number goes in twice, so a reader of the list can't count on distinct
      // numbers.
      meaningsOf.set(key, [...(meaningsOf.get(key) ?? []), meaning])
    }
  }
  // `weights` is read by a meaning's number: places 0 to 2 hold 0.3 for the three marked lines,
  // the others 1. It is made from the same `lines`, which still have their marks, since replace in
  // the loop returned a new string. Sorting or filtering the lines for one of the two and not the
  // other would give meanings the wrong weight. `table` goes out as it was written, with marks and
  // outer line breaks, so it differs after any edit of the words.
  return { meaningsOf, weights: lines.map((line) => (line.startsWith('~') ? 0.3 : 1)), table }
}
