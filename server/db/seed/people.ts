import type { Context } from '../../context'
import { addMark, addUser } from './insert'
import { portrait } from './pictures'

/** The demo accounts, in the order of their ids and phone numbers: 13800000001, 13800000002 … */
export const PEOPLE = {
  /** The one to sign in with: a full profile, verified, with something in every list. */
  main: 1,
  friend: 2,
  fan: 3,
  followed: 4,
  merchant: 5,
  blocked: 6,
  blocking: 7,
  /** Has just signed up. */
  newcomer: 8,
  /** More authors, near the main account; the last is number 20. */
  firstAuthor: 9,
  lastAuthor: 20,
} as const

const VISITORS = 88

const SHANGHAI = { province: '上海市', city: '上海市', lat: 31.19, lng: 121.3 }

interface Profile {
  nickname: string
  username: string
  gender: 1 | 2
  birthday: string
  profession: string
  industry: string
  company: string
  bio: string
  tags: string[]
  province?: string
  city?: string
  lat?: number
  lng?: number
}

const PROFILES: (Profile | { nickname: string })[] = [
  {
    nickname: '林小舟',
    username: 'linxiaozhou',
    gender: 2,
    birthday: '1993-04-18',
    profession: '展会策划',
    industry: '会展服务',
    company: '一苇会展工作室',
    bio: '把好产品带到对的人面前。\n常驻上海，一年跑四十场展。',
    tags: ['会展策划', '出海', '咖啡', '城市漫步'],
  },
  {
    nickname: '陈屿',
    username: 'chenyu_design',
    gender: 1,
    birthday: '1990-11-02',
    profession: '展台设计师',
    industry: '设计',
    company: '屿白空间设计',
    bio: '做会呼吸的展台。',
    tags: ['展台搭建', '木作', '摄影'],
  },
  {
    nickname: '苏禾',
    username: 'suhe',
    gender: 2,
    birthday: '1997-06-25',
    profession: '市场专员',
    industry: '家居',
    company: '禾木家居',
    bio: '第一次独立带队参展，向前辈们学习。',
    tags: ['家居', '布展新手'],
  },
  {
    nickname: '周野',
    username: 'zhouye',
    gender: 1,
    birthday: '1988-01-14',
    profession: '行业记者',
    industry: '媒体',
    company: '展线观察',
    bio: '记录展馆里的人和新东西。',
    tags: ['写稿', '探馆', '机器人'],
  },
  {
    nickname: '海棠商旅',
    username: 'haitang_trip',
    gender: 2,
    birthday: '1986-09-09',
    profession: '商旅顾问',
    industry: '旅游服务',
    company: '海棠商旅服务',
    bio: '展会团、签证、接送，一站办好。\n工作日 9:00–18:00 在线。',
    tags: ['展会团', '商务签证', '小团出行'],
  },
  {
    nickname: '赵大满',
    username: 'zhaodaman',
    gender: 1,
    birthday: '1984-03-03',
    profession: '销售',
    industry: '礼品',
    company: '大满礼品',
    bio: '礼品批发，量大从优。',
    tags: ['礼品'],
  },
  {
    nickname: '沈知秋',
    username: 'shenzhiqiu',
    gender: 2,
    birthday: '1991-10-21',
    profession: '采购经理',
    industry: '零售',
    company: '知秋集合店',
    bio: '只聊产品，谢绝推销。',
    tags: ['选品', '零售'],
  },
  { nickname: '柏舟用户208164' },
  {
    nickname: '许南风',
    username: 'nanfeng_xu',
    gender: 1,
    birthday: '1995-05-30',
    profession: '工业设计师',
    industry: '消费电子',
    company: '南风产品设计',
    bio: '喜欢把东西做小、做轻。',
    tags: ['消费电子', '骑行', 'CMF'],
  },
  {
    nickname: '何七七',
    username: 'heqiqi',
    gender: 2,
    birthday: '1996-07-07',
    profession: '品牌经理',
    industry: '美妆',
    company: '七日花事',
    bio: '闻香识展位。',
    tags: ['美妆', '香氛', '小众品牌'],
  },
  {
    nickname: '罗一鸣',
    username: 'luoyiming',
    gender: 1,
    birthday: '1989-12-12',
    profession: '外贸经理',
    industry: '机械设备',
    company: '鸣远机械',
    bio: '广交会十五年老兵，英语、西语都能聊。',
    tags: ['外贸', '机械', '广交会'],
  },
  {
    nickname: '顾晚',
    username: 'guwan_tea',
    gender: 2,
    birthday: '1992-02-16',
    profession: '创始人',
    industry: '食品饮料',
    company: '晚来茶事',
    bio: '带着茶走遍世界的食品展。',
    tags: ['茶', '食品展', '包装设计'],
  },
  {
    nickname: '唐可',
    username: 'tangke',
    gender: 2,
    birthday: '1998-08-19',
    profession: '视频编导',
    industry: '媒体',
    company: '可见影像',
    bio: '六十秒带你逛完一个馆。',
    tags: ['短视频', '探展', '运镜'],
  },
  {
    nickname: '江尧',
    username: 'jiangyao',
    gender: 1,
    birthday: '1987-04-04',
    profession: '工程师',
    industry: '新能源',
    company: '尧光能源',
    bio: '光伏、储能、充电桩。',
    tags: ['新能源', '储能'],
  },
  {
    nickname: '白鹿',
    username: 'bailu_toys',
    gender: 2,
    birthday: '1994-12-24',
    profession: '玩具设计师',
    industry: '玩具',
    company: '鹿角玩具社',
    bio: '认真对待每一只小熊。',
    tags: ['玩具', 'IP 授权', '手作'],
  },
  {
    nickname: '马修远',
    username: 'maxiuyuan',
    gender: 1,
    birthday: '1985-06-11',
    profession: '场馆运营',
    industry: '会展服务',
    company: '东岸会展中心',
    bio: '布展、撤展、停车，都可以问我。',
    tags: ['场馆', '布展'],
  },
  {
    nickname: '叶青',
    username: 'yeqing_fabric',
    gender: 2,
    birthday: '1990-03-28',
    profession: '面料买手',
    industry: '纺织服装',
    company: '青叶面料行',
    bio: '摸过的布比走过的路多。',
    tags: ['面料', '纺织展', '可持续'],
  },
  {
    nickname: '宋远山',
    username: 'songyuanshan',
    gender: 1,
    birthday: '1982-09-15',
    profession: '物流总监',
    industry: '物流',
    company: '远山国际物流',
    bio: '展品运输，门到馆、馆到门。',
    tags: ['展品物流', '报关'],
  },
  {
    nickname: '丁冬',
    username: 'dingdong_ai',
    gender: 1,
    birthday: '1999-01-01',
    profession: '产品经理',
    industry: '人工智能',
    company: '冬眠智能',
    bio: '正在找下一个好玩的机器人。',
    tags: ['AI', '机器人', '桌游'],
  },
  {
    nickname: '姚瑶',
    username: 'yaoyao_med',
    gender: 2,
    birthday: '1991-05-20',
    profession: '市场总监',
    industry: '医疗健康',
    company: '瑶光医疗',
    bio: '医疗器械展常驻，欢迎约咖啡。',
    tags: ['医疗器械', '品牌', '咖啡'],
  },
]

const SURNAMES = [...'王李张刘杨黄吴徐孙胡朱高郭梁郑谢韩冯董萧程曹袁邓傅曾彭吕卢蒋蔡贾魏薛']
const NAMES = [
  '子衿',
  '安然',
  '一诺',
  '明轩',
  '思远',
  '若溪',
  '嘉树',
  '晓雨',
  '望舒',
  '景行',
  '清扬',
  '书言',
  '知夏',
]

const BACKGROUNDS = [
  ['#ffd9c2', '#f59f7c'],
  ['#cfe3ff', '#7fa6f0'],
  ['#d7efdc', '#7cc096'],
  ['#f9e6a8', '#efb94d'],
  ['#e3d7f7', '#a78be0'],
] as const

const PORTRAITS = 24

/** Adds every demo account, with who follows, knows and blocks whom. */
export function addPeople(context: Context): void {
  const { db } = context
  PROFILES.forEach((profile, i) => {
    const isNew = !('gender' in profile)
    addUser(context, {
      phone: `138${String(i + 1).padStart(8, '0')}`,
      ...SHANGHAI,
      ...profile,
      // A little apart, so that each has a distance of its own.
      lat: SHANGHAI.lat + ((i * 7) % 11) / 100,
      lng: SHANGHAI.lng + ((i * 5) % 13) / 100,
      avatar: isNew ? null : face(i, profile.gender),
      ...(isNew && { province: null, city: null, lat: null, lng: null }),
    })
  })
  for (let i = 0; i < VISITORS; i++)
    addUser(context, {
      nickname: SURNAMES[i % SURNAMES.length] + NAMES[i % NAMES.length],
      avatar: face(PROFILES.length + (i % PORTRAITS), 1 + (i % 2)),
    })

  const { main, friend, fan, followed, merchant, blocked, blocking, newcomer, firstAuthor, lastAuthor } =
    PEOPLE
  for (const [from, to] of [
    [main, friend],
    [friend, main],
    [fan, main],
    [main, followed],
    [main, merchant],
  ])
    addMark(context, from, 'follow', to)
  for (let id = firstAuthor; id <= lastAuthor + VISITORS; id++) addMark(context, id, 'follow', main)
  for (let id = firstAuthor; id <= lastAuthor; id += 2) addMark(context, main, 'follow', id)
  addMark(context, main, 'block', blocked)
  addMark(context, blocking, 'block', main)

  db.insert('cards', {
    from_id: friend,
    to_id: main,
    status: 1,
    created_at: context.now(),
    handled_at: context.now(),
  })
  verify(context, main, 'gr', { realname: '林小舟' })
  verify(context, main, 'qy', { companyName: '一苇会展工作室' })
  verify(context, merchant, 'qy', { companyName: '海棠商旅服务' })
  verify(context, newcomer, 'gr', { realname: '李新' }, { status: 3, reason: '证件照片不清晰，请重新上传' })
  verify(context, newcomer, 'qy', { companyName: '新芽贸易' }, { status: 1, decided_at: null })
}

function face(index: number, gender: number): string {
  const styles =
    gender === 2 ? (['bob', 'long', 'bun', 'ponytail'] as const) : (['crop', 'side', 'curly'] as const)
  return portrait(`person-${index}`, {
    back: BACKGROUNDS[index % BACKGROUNDS.length],
    face: { style: styles[index % styles.length] },
  }).key
}

function verify(
  { db, now }: Context,
  userId: number,
  kind: 'gr' | 'qy',
  data: object,
  row: object = {},
): void {
  db.insert('applications', {
    user_id: userId,
    kind,
    data,
    status: 2,
    created_at: now(),
    decided_at: now(),
    ...row,
  })
}
