/*
 * Holds the sample questions together with their answers as plain data. Each question nests its
 * own answers, so a reader walks the outer array for the questions and the inner pairs for the
 * replies, and both name their authors by the same kind of key. The pictures are drawn once, when
 * the module is first imported.
 */
import type { Author } from '../authors'
import * as draw from '../pictures'
import type { Picture } from '../pictures'

/**
 * Has no fields for city, place, exhibition or audience, so a question cannot be limited to some
 * readers the way a post can.
 */
export interface Question {
  by: Author
  /**
   * Age of the question alone. The answers carry no time of their own, so code that needs one has
   * to derive it from this value and the answer's position.
   */
  hoursAgo: number
  title: string
  text: string
  /**
   * May be empty, as it is for four of the questions, so do not read a first picture without
   * checking.
   */
  imgs: readonly Picture[]
  likes: number
  /**
   * Pairs read by position; the labels `by` and `text` exist for the type checker alone. The order
   * is that of a conversation: in the first question the asker returns in the fourth answer and
   * quotes a phrase from the first, so moving or rewording an earlier answer can leave a later one
   * without its context. The asker may appear among the authors, and an "@" in an answer is
   * followed by an author's nickname, which has to change along with it.
   */
  answers: readonly (readonly [by: Author, text: string])[]
}

/**
 * Not sorted throughout: ages rise from 5 to 148 hours, then the last entry is 62 hours old. Code
 * that needs the newest first must sort by `hoursAgo` and not rely on position. Each question has
 * two to four answers.
 */
export const QUESTIONS: readonly Question[] = [
  {
    by: 'homeware',
    hoursAgo: 5,
    title: '9 平米标摊，预算两万，能做出什么效果？',
    text: '卖的是藤编家居，不想再用那种白色三面墙了。求思路，求踩坑提醒。',
    imgs: [draw.booth('furniture', 'wide'), draw.tabletop('budget')],
    likes: 46,
    answers: [
      [
        'designer',
        '两万够了。一万二做一面会发光的墙，四千租家具，两千买真的植物，剩下的请自己吃顿好的。千万别把钱平均分到每个角落。',
      ],
      ['venue', '提醒一句：超过 2.5 米要报审图，提前十五天，别等到现场被拦。'],
      ['videos', '留一块干净的背景给客户拍照，等于请他们替你发广告。'],
      ['homeware', '@陈屿 “别平均分”这句我要打印出来贴墙上，谢谢！'],
    ],
  },
  {
    by: 'gadgets',
    hoursAgo: 11,
    title: '带样机出国参展，锂电池怎么带才不会被扣？',
    text: '一共六台，每台电池 98Wh。航司客服每次说的都不一样，有没有真的带过的朋友？',
    imgs: [],
    likes: 38,
    answers: [
      [
        'freight',
        '100Wh 以内可以随身带，每人不超过二十块，电极贴好胶带，一块一袋。六台建议分给三个人，别放托运。',
      ],
      ['energy', '把 MSDS 和 UN38.3 报告打印出来，放在包的最外层，安检能快一半。'],
      ['travel', '中东几家航司更严，要提前邮件报备。需要模板可以私信我。'],
    ],
  },
  {
    by: 'toys',
    hoursAgo: 19,
    title: '客人当面说“你们这个像某某家的”，怎么接话？',
    text: '明明是自己画了两年的形象。第一反应是委屈，第二反应是更委屈。',
    imgs: [draw.still('bears', 'square')],
    likes: 64,
    answers: [
      [
        'planner',
        '我会说：“那您眼光真好，我给您讲讲它哪里不一样。”然后从第一张草图讲起。委屈留到晚上吃火锅的时候说。',
      ],
      ['beauty', '把手稿摆在桌上！我们摆了之后，再也没有人这么问过。'],
      ['gadgets', '顺便把著作权登记做了，三百块钱买个踏实。'],
      ['toys', '手稿已经在打印了，火锅也约了，谢谢大家。'],
    ],
  },
  {
    by: 'machines',
    hoursAgo: 28,
    title: '十吨的设备进馆，卸货口排队要多久？',
    text: '下个月还有两台机床要进东岸，连包装十吨出头。想知道几点到最稳。',
    imgs: [draw.still('blueMachine', 'wide')],
    likes: 29,
    answers: [
      ['venue', '第一天早上五点半放号，十吨以上走西二门，不用和家具车挤。前一晚把车牌发给我，给你排第一批。'],
      ['freight', '吊车记得提前两天订，现场加价很凶。'],
      ['machines', '这就是传说中的官方下场！谢谢 @马修远'],
    ],
  },
  {
    by: 'tea',
    hoursAgo: 37,
    title: '国外展会上能现场煮水泡茶吗？',
    text: '主办方手册写了三十页，没有一页说能，也没有一页说不能。',
    imgs: [],
    likes: 33,
    answers: [
      ['travel', '德国要申请明火和用电，电热壶一般没问题，1800W 以内。发邮件问，把回复打印出来带着。'],
      ['reporter', '去年拍到一位展商用保温瓶装热水，优雅地绕过了所有规定。'],
    ],
  },
  {
    by: 'robots',
    hoursAgo: 49,
    title: '有没有适合一个人逛的小展？',
    text: '不谈生意，只想看点有意思的东西。最好有咖啡，最好人不多。',
    imgs: [draw.city('chengdu', 'morning')],
    likes: 57,
    answers: [
      ['designer', '成都的灯饰展，小，安静，逛完可以直接去河边喝茶。'],
      ['fabrics', '来看面料！可以摸一整天，没有人催你。'],
      ['videos', '推荐开展第二天的下午，一半的展商开始聊天，是展馆最可爱的时候。'],
    ],
  },
  {
    by: 'beauty',
    hoursAgo: 63,
    title: '展会上送小样，送多大的合适？',
    text: '去年送 5ml，人人都拿，没人记得。今年想换个方式。',
    imgs: [draw.still('packaging', 'square')],
    likes: 41,
    answers: [
      ['planner', '少送一点，送的时候说一句话。比如“这个适合熬夜的人”，对方会看你一眼，然后记住你。'],
      ['medical', '让人填一张小卡片再寄到家，地址就有了，展会上也不用背那么多。'],
    ],
  },
  {
    by: 'energy',
    hoursAgo: 77,
    title: '展台要不要放价格？',
    text: '老板说不放，销售说放，我夹在中间。',
    imgs: [],
    likes: 36,
    answers: [
      ['fabrics', '作为买手：放区间。没有价格的摊位，我会默认很贵，然后走过去。'],
      ['machines', '大件不放，配件放。放了的配件反而带来了问大件的人。'],
      ['energy', '把这两条截图发到群里了，老板沉默了。'],
    ],
  },
  {
    by: 'fabrics',
    hoursAgo: 92,
    title: '样布怎么寄才不会皱？',
    text: '丝麻混纺，折一下就是一道痕。',
    imgs: [draw.still('fabrics', 'square')],
    likes: 22,
    answers: [
      ['freight', '卷在 PVC 管里，两头塞气泡膜，别用纸筒，潮了会塌。'],
      ['homeware', '到了以后挂在浴室里，开热水蒸十分钟，亲测有效。'],
    ],
  },
  {
    by: 'reporter',
    hoursAgo: 110,
    title: '你见过最小但最难忘的展台是什么样的？',
    text: '想写一篇稿子，不收钱，只收故事。',
    imgs: [draw.still('celadon', 'wide')],
    likes: 71,
    answers: [
      ['designer', '一平米，一把椅子，一副耳机。坐下来听三十秒雨声，原来是卖屋顶材料的。'],
      ['tea', '一位大爷的伞摊。下雨天他不卖，只借，第二天全都还回来了，还多了两个订单。'],
      ['toys', '我自己的第一个展台：两张课桌拼起来的，桌布是我妈的床单。'],
      ['reporter', '@白小鹿 床单什么花色？这句要写进去。'],
    ],
  },
  {
    by: 'videos',
    hoursAgo: 126,
    title: '探展视频拍多长最合适？',
    text: '一分钟说不完，三分钟没人看。',
    imgs: [],
    likes: 27,
    answers: [
      ['robots', '四十五秒，一个重点。其余的放评论区。'],
      ['gadgets', '看人。你声音好听，三分钟我也看完了。'],
    ],
  },
  {
    by: 'medical',
    hoursAgo: 148,
    title: '展后第几天联系客户最好？',
    text: '太早怕打扰，太晚怕被忘。',
    imgs: [draw.tabletop('cards', 'wide')],
    likes: 52,
    answers: [
      ['machines', '当天晚上发一句“今天很高兴认识您”，第三天发资料，第七天打电话。十五年没变过。'],
      ['planner', '当天晚上那句，带一张你们的合影，别只发文字。'],
      ['medical', '抄下来了，这就是“三七法则”吗。'],
    ],
  },
  {
    by: 'planner',
    hoursAgo: 62,
    title: '撤展时剩下的绿植，你们都送去哪了？',
    text: '三十盆龟背竹，扔了心疼，搬回去没地方。',
    imgs: [draw.still('plants', 'wide')],
    likes: 34,
    answers: [
      ['venue', '馆里的保安室。去年的那批现在比我还高。'],
      ['tea', '给我。茶室永远缺一盆。'],
      ['planner', '@顾晚 已经在车上了。'],
    ],
  },
]
