/*
 * Holds the sample posts as plain data and writes nothing to a database itself. Each entry names
 * its author by key, gives its age in hours instead of a date, and carries its text, pictures and
 * likes; optional fields add a city, place, exhibition, audience or structured sections. The
 * `draw` calls sit in the array literal, so they run once, when the module is first imported, and
 * readers share the resulting pictures. The last four entries, all by `planner`, are the ones that
 * set `power`, one for each of friends, author, `some` and `allBut`.
 */
import { VISIBILITY } from '#shared/audience'
import type { Author } from '../authors'
import * as draw from '../pictures'
import type { Picture } from '../pictures'
import { EAST_SHORE, type Place } from './places'

/**
 * An entry leaves an optional field out instead of setting it to null or an empty string, so code
 * that reads a post has to supply the default itself, such as the one for `city`. `sections` is
 * typed as bare objects: the compiler does not check their keys, and a misspelt one passes
 * unnoticed.
 */
export interface Post {
  /**
   * A key, not a numeric id; the products seed turns the same kind of key into an id with
   * `AUTHOR_IDS[by]`. Keys may repeat: `planner` writes six of the posts.
   */
  by: Author
  /**
   * Age relative to the time of seeding, so a larger number is an older post. The entries run from
   * 3 to 160 hours, which spreads them over a little less than seven days.
   */
  hoursAgo: number
  /**
   * Distinct within the array. The orders seed finds its products and exhibitions through
   * `contentIdByTitle`, which gets nothing but a title, so do not reuse one of their titles for a
   * post.
   */
  title: string
  /** Lines become paragraphs. The app shows "#topic#" and "@nickname" as links. */
  text: string
  /**
   * One to three pictures, and their order matters because some texts point at a position. The
   * first post says its sketch is the last picture, which is `tabletop('budget')`, and the
   * charging post speaks of the machine in picture one, which is `booth('charging')`. Reordering
   * the array would make such sentences wrong.
   */
  imgs: readonly Picture[]
  /**
   * Written to fit the audience: the post for the author alone has 0, the one for four listed
   * people has 4, the one for friends has 12, while the posts without `power` run from 58 to 107.
   */
  likes: number
  /** Title of the linked exhibition. */
  expo?: string
  /** Shanghai by default. */
  city?: string
  /**
   * Takes a whole `Place`, so name, address and coordinates are set together or not at all. The
   * two posts that use `EAST_SHORE` leave `city` out, which agrees with the Shanghai address; a
   * place elsewhere would need `city` as well.
   */
  place?: Place
  /** Audience, a value of `VISIBILITY`: `some` and `allBut` refer to `listed`. */
  power?: number
  /**
   * The same list has opposite meanings depending on `power`. With `some`, the four authors of the
   * dinner post are the ones who may see it; with `allBut`, `gifts` is the one who may not. The
   * type does not tie the two fields together, so set or remove them as a pair, and check the list
   * when changing `power`.
   */
  listed?: readonly Author[]
  /** Sections below the text. */
  sections?: readonly object[]
}

/**
 * Newest first: `hoursAgo` rises from entry to entry, so put a new post where its age belongs. The
 * texts are template literals, which keep line breaks and leading spaces; their lines therefore
 * start at the margin, and indenting them to match the code would change the content. In the Dubai
 * post the two spaces before some dashes are part of the text and nest those items under the line
 * above. The charging post shows the three shapes of section: `observation` with lists of strings,
 * `infolist` with label and value pairs, and `summary` with a single string where `\n` breaks the
 * line.
 */
export const POSTS: readonly Post[] = [
  {
    by: 'designer',
    hoursAgo: 3,
    title: '凌晨四点，灯一亮就都值了',
    text: `开展前搭了三天，改了两版，最后一盏灯是四点十二分亮起来的。
业主在群里发了一句“好看”，我坐在工具箱上笑了半天。
这次把整面墙的喷绘换成了布面灯箱：轻，能折起来带走，撤展时能少扔四百多公斤木头。草图放在最后一张，想抄作业的请便。
#布展日记# #展台案例#`,
    imgs: [draw.booth('furniture'), draw.hall('evening'), draw.tabletop('budget')],
    likes: 96,
    expo: '栖居 · 家具与生活方式展',
  },
  {
    by: 'planner',
    hoursAgo: 6,
    title: '日落前十分钟，所有展商都跑出来拍照',
    text: `闭馆广播响到一半，有人喊了一声“看外面”。
然后你会看见穿高跟鞋的、推叉车的、抱着样品的，全挤在东门的台阶上举手机。
做会展第九年，我还是会被这种时刻打动。辛苦了一天的人，值得这样一片天。
#城市漫步# #下班后的展馆#`,
    imgs: [draw.city('shanghai', 'dusk'), draw.gathering('shanghai', 'golden'), draw.hall('gallery')],
    likes: 104,
    place: EAST_SHORE,
  },
  {
    by: 'tea',
    hoursAgo: 9,
    title: '把一杯茶端到一万公里外',
    text: `今年带去法兰克福的只有三款茶，一只铁壶，和一块从家里茶桌上拆下来的木板。
第一天没人停下来。第二天我把茶具搬到过道边，泡给路过的人喝，先不说价格。
下午三点，一位面包店老板喝完第二杯，问我能不能教他的店员怎么泡。这是我们在欧洲的第一个客户。
#海外参展攻略# #带着样品去旅行#`,
    imgs: [draw.still('pourOver'), draw.city('frankfurt', 'golden'), draw.tabletop('passports')],
    likes: 88,
  },
  {
    by: 'toys',
    hoursAgo: 12,
    title: '这只熊，今天被抱了 312 次',
    text: `我们在展台角落放了一只不卖的熊，旁边写着“累了可以抱一下”。
统计员是我妈，她坐在小板凳上画正字，画满了四页纸。
抱得最久的是一位西装笔挺的采购，一分四十秒。走的时候说：谢谢，我好了。
然后他订了六百只。
#新品第一眼# #创业这件小事#`,
    imgs: [draw.still('oneBear'), draw.booth('toys'), draw.still('bears')],
    likes: 107,
  },
  {
    by: 'videos',
    hoursAgo: 15,
    title: '六平米小展台，怎么拍出大片感',
    text: `设备只有一台手机和一块白色泡沫板。
1. 先关掉头顶的灯，留一盏侧光。
2. 产品离背景远一点，至少一臂。
3. 镜头放低，和产品一样高。
4. 人走过去，比人站着好看。
最后一条：别等有空了再拍，开馆前二十分钟是全天最好的光。
#参展避坑# #展台案例#`,
    imgs: [draw.still('skincare'), draw.still('celadon'), draw.booth('beauty')],
    likes: 79,
  },
  {
    by: 'travel',
    hoursAgo: 20,
    title: '第一次去迪拜参展，先看完这一篇',
    text: `### 核心观察
- **机场到展馆**：*打车四十分钟，早高峰要留足一个半小时*
  - 结论：住在展馆附近，别住在景点附近
- **付款习惯**：*大客户爱用信用证，小客户爱付现金*
  - 结论：带上能开收据的本子
- **会面时间**：*晚饭后才真正开始谈事情*
  - 结论：别把晚上排满
### 总结
> 斋月期间的营业时间完全不同，订票前先查日历。
带一件外套，展馆里的冷气比你想象的冷。
名片印英文和阿拉伯文两面，会有人为此多停留一分钟。`,
    imgs: [
      draw.city('dubai', 'golden', 'terrace'),
      draw.landscape('desert', 'dusk'),
      draw.tabletop('travel'),
    ],
    likes: 92,
  },
  {
    by: 'energy',
    hoursAgo: 26,
    title: '充电桩馆走一圈，看到三个变化',
    text: `去年大家比功率，今年大家比安静。
我拿着分贝仪从头走到尾，最安静的一台在两米外只有 48 分贝，站在旁边可以正常打电话。
把笔记整理在下面了，数据都是现场问来的，有出入请指正。
#新品第一眼#`,
    imgs: [draw.booth('charging'), draw.still('charger'), draw.still('solar')],
    likes: 71,
    expo: '充换电与储能展',
    sections: [
      {
        type: 'observation',
        title: '现场观察',
        items: [
          {
            title: '声音变小',
            content: ['风扇换成了液冷', '深夜小区也能装'],
            conclusion: '安静成了新的卖点',
          },
          { title: '屏幕变少', content: ['一半的新机型取消了大屏', '扫码之后全在手机上完成'] },
          {
            title: '枪线变轻',
            content: ['一只手就能拎起来', '力气小也不费劲'],
            conclusion: '细节终于有人做了',
          },
        ],
      },
      {
        type: 'infolist',
        title: '逛馆信息',
        items: [
          { label: '展馆', value: '东岸会展中心 5 号馆' },
          { label: '入场', value: '现场扫码即可', tag: 'FREE' },
          { label: '建议时长', value: '两个半小时' },
        ],
      },
      {
        type: 'summary',
        title: '一句话总结',
        content: '技术拉不开距离的时候，体验会说话。\n明年见分晓。',
        extraNote: '图一那台样机，每天下午三点有拆机讲解。',
      },
    ],
  },
  {
    by: 'homeware',
    hoursAgo: 30,
    title: '第一次独立带队参展，我哭了两次',
    text: `第一次是布展当天，样品柜装反了，距离验收还有四十分钟。
第二次是闭馆的时候，隔壁摊位的大哥递给我一瓶水，说：“小姑娘，今年你这个台子最干净。”
谢谢 @陈屿 半夜接我的电话，还教我怎么跟搭建师傅说话。
把我踩过的坑列成了清单，第一次参展的朋友可以存一下。
#第一次参展# #布展日记#`,
    imgs: [draw.still('armchair'), draw.tabletop('work'), draw.hall('morning')],
    likes: 101,
    expo: '栖居 · 家具与生活方式展',
  },
  {
    by: 'machines',
    hoursAgo: 34,
    title: '老外贸的背包里有什么',
    text: `广交会跑了十五年，包越背越轻。
卷尺、转换插头、两支笔、一包陈皮、一双备用袜子。
年轻时带样本带画册，现在只带一本笔记本：客户说的话，当着他的面写下来，比什么都管用。
#外贸人的一天#`,
    imgs: [draw.tabletop('badge'), draw.still('millingMachine'), draw.city('guangzhou', 'night')],
    likes: 84,
  },
  {
    by: 'reporter',
    hoursAgo: 40,
    title: '我问了 20 位展商：今年最想见到谁',
    text: `有人说想见老客户，有人说想见去年砍价最狠的那位。
卖灯的姑娘说，想见三年前在她摊位上借充电线的学生，“他说等工作了来我这儿买第一盏灯”。
最后一位大叔想了很久，说想见自己儿子，开展那天是他生日。
采访本写满了，有些话放不进稿子，就放在这里。
#名片背后的故事#`,
    imgs: [
      draw.team('green', [{ style: 'bob' }, { style: 'side' }, { style: 'curly' }]),
      draw.hall('green'),
      draw.still('lampFamily'),
    ],
    likes: 93,
  },
  {
    by: 'fabrics',
    hoursAgo: 46,
    title: '色卡控请进，今年的绿色都在这儿了',
    text: `苔藓、橄榄、薄荷、旧军装、雨后的青石板。
摸到第三十七块的时候，老板娘问我是不是在找一种记忆里的颜色。
还真是，外婆家的纱门。
#可持续设计# #设计师的灵感#`,
    imgs: [draw.tabletop('swatches'), draw.still('linen'), draw.booth('fabrics')],
    likes: 68,
    expo: '南织 · 面料纱线展',
    city: '广州市',
  },
  {
    by: 'gadgets',
    hoursAgo: 52,
    title: '出差第三晚，窗外的塔比我先下班',
    text: `方案改到第七版，客户说“还是第一版好”。
抬头发现小蛮腰刚好熄灯。那一刻我决定先去吃宵夜。
有同在广州的吗，河粉我请。
#一个人出差#`,
    imgs: [draw.hotelRoom('guangzhou', 'night'), draw.market(['#d9503c', '#2f7d8a', '#e89b3c'])],
    likes: 77,
    city: '广州市',
  },
  {
    by: 'freight',
    hoursAgo: 58,
    title: '展品开展前一天到港，是什么体验',
    text: `台风改道，船晚了六天。
晚上九点靠泊，十一点查验，凌晨三点装车，早上七点二十分，货柜门在展馆卸货口打开。
客户一句话没说，给我们司机买了二十个肉包子。
干这行的人都懂：最好的消息是没有消息。
#供应链故事#`,
    imgs: [draw.port('golden'), draw.still('parcels'), draw.port('noon')],
    likes: 82,
  },
  {
    by: 'beauty',
    hoursAgo: 66,
    title: '香味是看不见的展台',
    text: `我们没有做大屏，也没有请模特。
只是在通道口放了一盆热水，滴了三滴橙花。
很多人走过去又退回来，问：刚才是什么味道？
展位可以小，记忆不可以。
#展台案例#`,
    imgs: [draw.still('serum'), draw.booth('beauty', 'square')],
    likes: 74,
  },
  {
    by: 'robots',
    hoursAgo: 72,
    title: '机器人给我端了一杯咖啡，没洒',
    text: `排了二十五分钟的队，值得。
它会先看你的手在哪里，再把杯子放下。旁边的工程师说，这个动作教了四个月。
问题来了：它拉花比我好看。
#AI进展馆# #展馆咖啡#`,
    imgs: [draw.still('robotPair'), draw.still('espresso'), draw.booth('robots')],
    likes: 89,
    expo: '湾区机器人与自动化展',
    city: '深圳市',
  },
  {
    by: 'venue',
    hoursAgo: 80,
    title: '展馆人私藏：这几个角落可以坐下来',
    text: `二号馆和三号馆之间的连廊，有一排晒得到太阳的木椅。
七号馆负一层的员工食堂下午两点以后对外，十八块吃饱。
南广场的樟树下有风，信号也好，适合打重要的电话。
不收推荐费，坐完请把垃圾带走。
#展馆美食地图# #参展避坑#`,
    imgs: [draw.tabletop('dimSum'), draw.hall('green', 'wide')],
    likes: 99,
    place: EAST_SHORE,
  },
  {
    by: 'medical',
    hoursAgo: 90,
    title: '一天两万步，鞋比妆重要',
    text: `穿过细高跟，穿过新皮鞋，今年终于穿了软底乐福。
给同事们拍了一张，没有一个人喊脚疼。
清单：薄外套（馆里冷）、能放名片的口袋、一双备用袜子。
#展会穿搭#`,
    imgs: [
      draw.team('morning', [
        { style: 'ponytail', clothes: '#f4efe6', collar: 'blazer' },
        { style: 'bun' },
        { style: 'long' },
      ]),
    ],
    likes: 65,
  },
  {
    by: 'designer',
    hoursAgo: 100,
    title: '在东京学到的事：把话说小一点',
    text: `逛了两天，最喜欢的展台只有一张桌子、一束光和三句话。
没有人拉客，也没有音乐。你走近，他们才站起来。
回来以后我把新方案的字号减了一半，业主居然同意了。
#设计师的灵感# #小众好展#`,
    imgs: [
      draw.city('tokyo', 'dusk', 'road'),
      draw.still('vases'),
      draw.city('tokyo', 'morning', 'terrace', 'wide'),
    ],
    likes: 86,
  },
  {
    by: 'planner',
    hoursAgo: 112,
    title: '收到 280 张名片以后，我做了这件事',
    text: `以前回家就塞进抽屉，第二年换一批。
今年我在每张背面写一句话：穿绿毛衣、喜欢爬山、女儿今年高考。
一个月后发消息，第一句不是“您好”，而是“高考顺利吗”。回复率大概翻了三倍。
#名片背后的故事#`,
    imgs: [draw.tabletop('cards'), draw.stage('blue')],
    likes: 103,
  },
  {
    by: 'travel',
    hoursAgo: 124,
    title: '靠窗的位置，奖励给早起赶飞机的人',
    text: `六点十分起飞，七点整，云海变成橘子汽水的颜色。
这周带三十二位展商飞法兰克福，落地发攻略。
#带着样品去旅行#`,
    imgs: [draw.cabinWindow('golden'), draw.city('frankfurt', 'noon', 'road'), draw.tabletop('itinerary')],
    likes: 58,
  },
  {
    by: 'planner',
    hoursAgo: 130,
    title: '给老朋友们看的：明年想做的三件事',
    text: `想办一场只有五十个展位的小展。
想把撤展的木料做成一批凳子。
想休一个完整的春天。
先说给你们听，免得我反悔。`,
    imgs: [draw.landscape('mountains', 'golden')],
    likes: 12,
    power: VISIBILITY.friends,
  },
  {
    by: 'planner',
    hoursAgo: 140,
    title: '备忘：秋季展预算草稿',
    text: `场地 42%，搭建 25%，推广 18%，机动 15%。
咖啡预算不能砍。`,
    imgs: [draw.tabletop('budget', 'square')],
    likes: 0,
    power: VISIBILITY.author,
  },
  {
    by: 'planner',
    hoursAgo: 150,
    title: '周五聚餐名单，只给你们四个看',
    text: `老地方，七点，别迟到。
谁去年欠我的那顿酸菜鱼，自己心里清楚。`,
    imgs: [draw.tabletop('noodles')],
    likes: 4,
    power: VISIBILITY.some,
    listed: ['designer', 'homeware', 'reporter', 'travel'],
  },
  {
    by: 'planner',
    hoursAgo: 160,
    title: '撤展那天，我捡到一盏灯',
    text: `整个馆都在拆，声音大得听不见说话。
一盏小台灯站在空荡荡的地台上，还亮着。问了一圈没人要，我把它带回了办公室。
它现在照着我写这条。
#撤展那天#`,
    imgs: [draw.still('mushroomLamp'), draw.hall('evening', 'wide')],
    likes: 91,
    power: VISIBILITY.allBut,
    listed: ['gifts'],
  },
]
