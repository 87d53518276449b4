/*
 * Holds the sample comments as plain data, grouped under the title of the content they belong to.
 * The seeding code looks up each title, so a key has to match a stored title exactly, and a
 * changed title must be changed here too. Texts do more than fill the page: a comment's length
 * sets when it was written, and the text is passed along when the users who like it are picked.
 * Editing a text can therefore move the comment in time and change its fans.
 */
import * as draw from '../pictures'
import type { Picture } from '../pictures'
import type { Author } from '../authors'

/** A known author, or the id of a visitor (21 to 108). */
export type Commenter = Author | number

/**
 * A tuple to keep long conversations short, so the order counts: who, what, how many likes.
 * Without a third value there are no likes. Top-level comments are put into this form as well
 * before they are stored, and so are the answers to questions. An author's name is turned into a
 * user id, while a number is used as the id just as it stands.
 */
export type Reply = readonly [by: Commenter, text: string, likes?: number]

/**
 * A comment directly under the content. It gets no time of its own here: that follows from the
 * text's length, as 0.1 plus a twentieth for each character left over after dividing by 13. A text
 * of 12 characters gives 0.7 of the time since publishing, and one of 13 gives 0.1 again.
 */
export interface Comment {
  by: Commenter
  text: string
  /**
   * Each like becomes a mark by a sample user, and at most 100 are stored. A higher number here
   * adds nothing.
   */
  likes?: number
  /**
   * Only the `key` of each picture is stored, joined with semicolons in this order, so a key must
   * not contain one. Left out, it becomes an empty string.
   */
  imgs?: readonly Picture[]
  /**
   * In the order they were written: each is stored as an answer to the one before it, and the
   * first as an answer to the comment alone. Their times follow from their places, so moving a
   * reply changes both when it was written and whom it answers. Under a comment at 0.4, three
   * replies come at 0.55, 0.7 and 0.85.
   */
  replies?: readonly Reply[]
}

/** Comments, by the title of the post, video or exhibition. */
export const COMMENTS: Readonly<Record<string, readonly Comment[]>> = {
  '这只熊，今天被抱了 312 次': [
    {
      by: 'medical',
      text: '我就是那个抱了一分四十秒的采购的同事。他回去路上一句话没说，到酒店下了六百只的单。',
      likes: 64,
      replies: [
        ['toys', '破案了！！请替我抱抱他（这次不收费）', 31],
        ['medical', '他说不用了，他给自己留了一只。', 28],
        [47, '这是什么展馆爱情故事', 9],
      ],
    },
    {
      by: 'planner',
      text: '明年我给你留一个转角的位置，旁边放一张长椅。',
      likes: 42,
      replies: [
        ['toys', '呜呜呜成交，长椅我来刷漆', 12],
        ['venue', '长椅要报备尺寸的啊两位。', 35],
        ['planner', '@马修远 那你来坐第一个。', 18],
      ],
    },
    {
      by: 'buyer',
      text: '请问熊的填充物是什么？我们店里有客人过敏。',
      likes: 11,
      replies: [['toys', '玉米纤维，做过三项检测，报告可以发您。谢谢您问这个。', 14]],
    },
    {
      by: 'reporter',
      text: '阿姨画的正字能不能拍一张？我想放在稿子第一页。',
      likes: 25,
      replies: [['toys', '我妈说要先涂口红。', 52]],
    },
    { by: 33, text: '我也抱过！软！而且有一股太阳的味道！', likes: 17 },
    {
      by: 'machines',
      text: '我五十多岁的人了，也去抱了一下。别笑。',
      likes: 88,
      replies: [
        ['designer', '罗哥，您在我心里又高大了一点。', 20],
        [61, '没有人会笑的', 16],
      ],
    },
    {
      by: 'fabrics',
      text: '面料是短毛绒吧？这个光泽应该是水洗过两遍。',
      likes: 13,
      replies: [['toys', '三遍。您这眼睛是显微镜吗', 15]],
    },
    {
      by: 'videos',
      text: '给它拍了一张证件照，收好。',
      likes: 30,
      imgs: [draw.still('oneBear', 'square')],
      replies: [['toys', '工牌就用这张了。', 10]],
    },
    {
      by: 78,
      text: '六百只怎么发货？会不会挤扁？',
      likes: 6,
      replies: [['freight', '真空压一半，到了自己会鼓起来。别担心，它们坐过更挤的船。', 27]],
    },
    { by: 'beauty', text: '这才是展台的意义。卖东西之前，先让人喘口气。', likes: 38 },
    {
      by: 'robots',
      text: '能不能给它装个会回抱的电机',
      likes: 19,
      replies: [
        ['toys', '它不需要努力，它只要在那儿就好。', 71],
        ['robots', '……受教了。', 22],
      ],
    },
    {
      by: 92,
      text: '已经第三次回来看这条了，今天也有点累。',
      likes: 24,
      replies: [['toys', '抱一下。', 33]],
    },
  ],
  '凌晨四点，灯一亮就都值了': [
    {
      by: 'homeware',
      text: '我可以作证，他真的坐在工具箱上笑了。',
      likes: 36,
      replies: [['designer', '那叫喜极而瘫。@林小舟 不许截图。', 29]],
    },
    {
      by: 'venue',
      text: '好看是真好看，四点十二分也是真的违规。下次提前报夜班，我给你们留暖气。',
      likes: 47,
      replies: [['designer', '马老师我错了，早餐豆浆已放您桌上。', 25]],
    },
    {
      by: 55,
      text: '布面灯箱防火怎么过的？我们上次被要求整面拆掉。',
      likes: 14,
      replies: [
        ['designer', '要 B1 级的布，背面有编号，带着检测报告去验收。别买便宜的。', 18],
        [55, '懂了，上次就是买了便宜的。', 8],
      ],
    },
    { by: 'planner', text: '少扔四百公斤木头这件事，值得单独写一篇。', likes: 21 },
    { by: 'gadgets', text: '草图已存，谢谢大佬，下辈子还给你当邻居。', likes: 10 },
  ],
  '第一次独立带队参展，我哭了两次': [
    {
      by: 'designer',
      text: '半夜那个电话，你第一句话是“陈老师，柜子它反了”。我到现在还在笑。',
      likes: 53,
      replies: [['homeware', '它真的反了！！', 26]],
    },
    {
      by: 'machines',
      text: '送水的就是我。小姑娘，展台干净的人，生意不会差。',
      likes: 79,
      replies: [['homeware', '罗叔叔！！原来是您！那瓶水我没舍得喝完。', 44]],
    },
    {
      by: 40,
      text: '清单收藏了，下个月轮到我，手心已经开始出汗。',
      likes: 12,
      replies: [['homeware', '带两卷胶带，相信我。', 15]],
    },
    {
      by: 'buyer',
      text: '去你们展台坐过，椅子确实舒服，报价单格式可以再清楚一点。',
      likes: 16,
      replies: [['homeware', '已经改了，您要是还愿意看，我重新发您一版！', 7]],
    },
  ],
  '日落前十分钟，所有展商都跑出来拍照': [
    {
      by: 'videos',
      text: '你们在拍天，我在拍你们。',
      likes: 33,
      imgs: [draw.city('shanghai', 'golden', 'terrace', 'square')],
    },
    {
      by: 'freight',
      text: '推叉车那个是我徒弟，扣他十块钱。',
      likes: 45,
      replies: [['planner', '我替他交了。', 20]],
    },
  ],
  把一杯茶端到一万公里外: [
    { by: 'planner', text: '“先不说价格”，这五个字我要转给所有新人。', likes: 27 },
    {
      by: 'travel',
      text: '那块茶桌木板过海关的时候，可把我吓坏了。',
      likes: 18,
      replies: [['tea', '海棠姐当时的德语突然变得特别流利。', 23]],
    },
  ],
  '六平米小展台，怎么拍出大片感': [
    {
      by: 'beauty',
      text: '泡沫板要买多厚的？',
      likes: 4,
      replies: [['videos', '两厘米，能自己站住就行。', 9]],
    },
    { by: 71, text: '照着拍了，老板以为我请了摄影师。', likes: 22 },
  ],
  '第一次去迪拜参展，先看完这一篇': [
    { by: 'energy', text: '外套那条太真实了，我在四十度的城市里感冒了。', likes: 31 },
  ],
  '充电桩馆走一圈，看到三个变化': [
    { by: 'robots', text: '带分贝仪逛展，您是懂展馆的。', likes: 15 },
    {
      by: 36,
      text: '48 分贝是满载吗？空载谁都安静。',
      likes: 12,
      replies: [['energy', '好问题，是 60 千瓦输出时测的，满载 53。我补到正文里。', 19]],
    },
  ],
  老外贸的背包里有什么: [
    { by: 'tea', text: '陈皮是几年的？', likes: 8, replies: [['machines', '十二年，见面分你一片。', 21]] },
  ],
  '我问了 20 位展商：今年最想见到谁': [
    {
      by: 63,
      text: '我就是借充电线的那个学生。灯买了，现在在我床头。',
      likes: 97,
      replies: [['reporter', '请务必私信我，我想把结尾补上。', 40]],
    },
  ],
  '出差第三晚，窗外的塔比我先下班': [
    {
      by: 'fabrics',
      text: '在广州，走，沙面旁边那家，我带路。',
      likes: 17,
      replies: [['gadgets', '昨晚那碗河粉，值了。', 11]],
    },
  ],
  '展品开展前一天到港，是什么体验': [
    { by: 'machines', text: '二十个肉包子是我买的。还欠你一顿。', likes: 39 },
  ],
  '机器人给我端了一杯咖啡，没洒': [
    { by: 'tea', text: '会泡茶吗？不会的话我还能再干几年。', likes: 44 },
    { by: 'energy', text: '它一天耗几度电？', likes: 9, replies: [['robots', '比我喝咖啡省钱。', 16]] },
  ],
  '展馆人私藏：这几个角落可以坐下来': [
    { by: 'homeware', text: '十八块吃饱那个食堂，阿姨会多给一勺肉，记得说谢谢。', likes: 34 },
    { by: 50, text: '完了，以后没位置坐了。', likes: 28, replies: [['venue', '所以我还藏了两个没说。', 61]] },
  ],
  '收到 280 张名片以后，我做了这件事': [
    { by: 'medical', text: '怪不得你问我膝盖好点没有！我感动了一整天。', likes: 32 },
    { by: 'fabrics', text: '这个方法好，但别写太多，掉出来很尴尬。', likes: 26 },
  ],
  '在东京学到的事：把话说小一点': [{ by: 'videos', text: '字号减半，效果加倍。', likes: 14 }],
  '二十四秒，带你走完一整个馆': [
    { by: 'designer', text: '第二十秒右边那个台子是我做的，我可以吹一年。', likes: 23 },
    {
      by: 29,
      text: '看完就像自己去过了，脚居然不疼。',
      likes: 19,
      replies: [['videos', '这就是我存在的意义。', 13]],
    },
    { by: 'venue', text: '拍得好。不过稳定器别架在消防通道上，谢谢。', likes: 21 },
  ],
  小熊上班第一天: [
    { by: 'planner', text: '几点下班？想请它吃饭。', likes: 18, replies: [['toys', '它吃棉花。', 25]] },
  ],
  '它一动不动，我却觉得它在看我': [{ by: 44, text: '我撑到第十二秒，先眨眼了……', likes: 12 }],
  '上海，晚安': [{ by: 'venue', text: '最后一位展商是我，我去锁门。', likes: 29 }],
  '栖居 · 家具与生活方式展': [{ by: 'homeware', text: '二号馆 2C06，来坐坐，椅子管够。', likes: 11 }],
}
