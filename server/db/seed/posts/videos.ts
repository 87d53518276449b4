/*
 * Holds the sample videos and the danmaku for two of them as plain data. A video pairs a drawn
 * cover with the key of a video file, and the covers are drawn once, when the module is first
 * imported. The danmaku lists stand apart from the videos and carry no reference to them: one
 * belongs to the video in first position, the other to the one titled “上海，晚安”, so moving the first
 * entry or renaming the last breaks that match.
 */
import type { Author } from '../authors'
import type { VideoFile } from '../videoFiles'
import * as draw from '../pictures'
import type { Picture } from '../pictures'
import { EAST_SHORE, type Place } from './places'

export interface Video {
  by: Author
  hoursAgo: number
  title: string
  /**
   * Here the line break is an escaped `\n`, unlike the template literals of the posts. Topics in
   * the text stand between two "#", while `tags` holds bare names.
   */
  text: string
  /**
   * The last argument of the `draw` call sets the format: `cinema` for the Frankfurt video and the
   * evening one in Shanghai, `film` for the rest. Choose it when adding an entry, as the other
   * arguments do not imply it.
   */
  cover: Picture
  /**
   * A key from `VideoFile`, not a path. No two entries share one.
   */
  file: VideoFile
  likes: number
  /** Shanghai by default. */
  city?: string
  /**
   * Set for the first video alone, which leaves `city` out because the place lies in the default
   * city.
   */
  place?: Place
  /** Names of topics. */
  tags?: string[]
}

/**
 * Newest first, from 2 to 146 hours. The first title promises twenty-four seconds, and the danmaku
 * times for that video, up to 19.2, stay inside that length; keep them so when changing the clip
 * or adding lines.
 */
export const VIDEOS: readonly Video[] = [
  {
    by: 'videos',
    hoursAgo: 2,
    title: '二十四秒，带你走完一整个馆',
    text: '跟着红地毯走，别眨眼。\n#新品第一眼#',
    cover: draw.hall('morning', 'film'),
    file: 'hall',
    likes: 98,
    place: EAST_SHORE,
    tags: ['第一次参展', '布展日记'],
  },
  {
    by: 'toys',
    hoursAgo: 8,
    title: '小熊上班第一天',
    text: '工位：3B12。岗位：被抱。\n#创业这件小事#',
    cover: draw.still('oneBear', 'film'),
    file: 'bear',
    likes: 106,
  },
  {
    by: 'planner',
    hoursAgo: 14,
    title: '闭馆前的十分钟，安静得能听见灯的声音',
    text: '戴耳机听。\n#下班后的展馆#',
    cover: draw.hall('green', 'film'),
    file: 'green',
    likes: 95,
  },
  {
    by: 'robots',
    hoursAgo: 22,
    title: '它一动不动，我却觉得它在看我',
    text: '对视了二十四秒，我输了。\n#AI进展馆#',
    cover: draw.still('robotArm', 'film'),
    file: 'robot',
    likes: 87,
  },
  {
    by: 'travel',
    hoursAgo: 29,
    title: '法兰克福，雨停的那个下午',
    text: '带团第五天，大家都没有赶路。\n#海外参展攻略#',
    cover: draw.city('frankfurt', 'golden', 'water', 'cinema'),
    file: 'frankfurt',
    likes: 73,
    city: '法兰克福',
  },
  {
    by: 'designer',
    hoursAgo: 36,
    title: '一圈光，是怎么挂到展台上的',
    text: '挂了四十分钟，就为了这二十四秒。\n#展台案例#',
    cover: draw.booth('charging', 'film'),
    file: 'booth',
    likes: 82,
  },
  {
    by: 'gadgets',
    hoursAgo: 44,
    title: '下班后的夜市，才是第二个展馆',
    text: '从第一摊吃到最后一摊。\n#展馆美食地图#',
    cover: draw.market(['#d9503c', '#2f7d8a', '#e89b3c'], 'film'),
    file: 'market',
    likes: 91,
  },
  {
    by: 'tea',
    hoursAgo: 53,
    title: '水开了，听',
    text: '没有讲解，只有二十四秒的水声。\n#带着样品去旅行#',
    cover: draw.still('pourOver', 'film'),
    file: 'tea',
    likes: 69,
  },
  {
    by: 'videos',
    hoursAgo: 61,
    title: '飞机落地前，先看一会儿云',
    text: '靠窗，右边。\n#一个人出差#',
    cover: draw.cabinWindow('dusk', 'film'),
    file: 'cabin',
    likes: 78,
  },
  {
    by: 'energy',
    hoursAgo: 70,
    title: '屋顶上的电站，晒了二十四秒太阳',
    text: '什么也没发生，电表一直在走。',
    cover: draw.still('solar', 'film'),
    file: 'solar',
    likes: 55,
  },
  {
    by: 'freight',
    hoursAgo: 83,
    title: '一只箱子的七十二小时',
    text: '从工厂到展台，它比我走得远。\n#供应链故事#',
    cover: draw.port('golden', 'film'),
    file: 'port',
    likes: 62,
  },
  {
    by: 'fabrics',
    hoursAgo: 95,
    title: '把手放上去，你就知道了',
    text: '隔着屏幕，给你们摸一下。\n#可持续设计#',
    cover: draw.still('linen', 'film'),
    file: 'linen',
    likes: 48,
  },
  {
    by: 'machines',
    hoursAgo: 108,
    title: '0.01 毫米，是一种什么声音',
    text: '师傅干了三十一年，闭着眼睛能听出来。',
    cover: draw.factory('#ff8a3c', '#dbe5ee', 'film'),
    file: 'factory',
    likes: 66,
  },
  {
    by: 'beauty',
    hoursAgo: 120,
    title: '如果气味有颜色',
    text: '橙花是浅金色的，你们觉得呢？',
    cover: draw.still('serum', 'film'),
    file: 'serum',
    likes: 64,
  },
  {
    by: 'reporter',
    hoursAgo: 134,
    title: '台上十分钟，台下改了十一版',
    text: '后台跟拍，征得本人同意。\n#第一次参展#',
    cover: draw.stage('mint', 'film'),
    file: 'stage',
    likes: 59,
  },
  {
    by: 'planner',
    hoursAgo: 146,
    title: '上海，晚安',
    text: '最后一班渡轮，最后一位展商。\n#城市漫步#',
    cover: draw.city('shanghai', 'golden', 'water', 'cinema'),
    file: 'city',
    likes: 90,
  },
]

/** Danmaku of the first video: the second and the text. */
export const DANMAKU: readonly (readonly [second: number, text: string])[] = [
  [0.6, '前排！'],
  [1.4, '这个光太绝了'],
  [2.3, '我在这个馆站过三天'],
  [3.5, '左边那个灯箱是我搭的'],
  [4.8, '脚已经开始疼了'],
  [6.1, '求问用什么拍的'],
  [7.4, '手机 + 稳定器'],
  [8.8, '穿红衣服的是我同事哈哈哈'],
  [10.2, '好想去现场'],
  [11.5, '咖啡在哪个口？'],
  [12.9, '三号馆连廊左转'],
  [14.3, '闭馆音乐响起来了'],
  [16.0, '每次看都想辞职去布展'],
  [17.6, '别，很累'],
  [19.2, '明天见！'],
]

/** Danmaku of the video “上海，晚安”. */
export const EVENING_DANMAKU: typeof DANMAKU = [
  [0.8, '天空好美'],
  [2.1, '横过来看更好看'],
  [4.6, '这座塔我认得'],
  [7.2, '下个月也要带团来'],
  [9.9, '船上的人在挥手吗'],
  [13.4, '求同款行程'],
  [17.5, '灯亮了！'],
  [20.3, '收藏了'],
]
