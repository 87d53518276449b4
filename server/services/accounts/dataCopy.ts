/*
 * Runs a fixed set of SQL queries for one user and turns the rows into a single HTML page, with
 * files copied next to it. `copyUserData` takes the queries from `SECTIONS` in order, and
 * `rowHtml` formats each row, guided only by the endings of the column labels. The page must be
 * complete before the files are chosen, because the file keys found in its text decide which files
 * of other users come along. Nothing is written to disk until the page is complete.
 */
import { copyFileSync, existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { htmlToText } from '#shared/htmlText'
import { MESSAGE, NOTICE } from '#shared/messages'
import type { Context } from '../../context'
import { fileKeysIn, KEY_PATTERN } from '../../db/fileKeys'
import { restrictFolder } from '../../db/filePermissions'
import { fail } from '../../http/reply'
import { timeText } from '../../time'
import { GONE, QUOTABLE, SHOWN_ON_CARDS } from '../content/content'
import { KIND } from '../content/kinds'

/** SQL expression: the name of a column's value, such as "已认证" for 2. */
const valueName = (column: string, names: Record<string, string>): string =>
  `CASE ${column} ${Object.entries(names)
    .map(([value, name]) => `WHEN '${value}' THEN '${name}'`)
    .join(' ')} ELSE ${column} END`

/**
 * These become the WHEN branches of a CASE expression in `SECTIONS`. A kind without an entry here
 * appears on the page as its raw stored value.
 */
const KIND_NAMES = {
  [KIND.question]: '问答',
  [KIND.exhibition]: '展会',
  [KIND.groupTour]: '展团',
  [KIND.visa]: '签证',
  [KIND.picturePost]: '图文',
  [KIND.video]: '视频',
  [KIND.activity]: '活动',
}

/** SQL expression: the title of the content "c", or its id if it has none. */
const QUOTED_TITLE = `iif(${QUOTABLE}, ifnull(nullif(c.title, ''), c.id), '${GONE}')`

/**
 * SQL queries for all data about the user ":me", by heading. The names of the columns are the labels: those that end with
 * "时间" are times, and those that end with "正文" HTML. Texts of other users aren't included, nor are inherited blocks:
 * they would name the new account of a user who has left.
 */
const SECTIONS: Record<string, string> = {
  个人资料: `SELECT id AS 用户编号, nickname AS 昵称, username AS 柏舟号, phone AS 手机号, bound_email AS 绑定邮箱,
      avatar AS 头像, cover AS 封面, trail_cover AS 足迹封面, ${valueName('gender', { 0: '', 1: '男', 2: '女' })} AS 性别, birthday AS 生日,
      province AS 省份, city AS 城市, profession AS 职业, industry AS 行业, company AS 公司, email AS 名片邮箱, bio AS 简介,
      tags AS 标签, hidden AS 不公开的资料, card AS 名片设置, settings AS 通知设置, lat AS 最近位置的纬度, lng AS 最近位置的经度,
      located_at AS 定位时间, seen_at AS 最近在线时间, created_at AS 注册时间, suspended AS 停用原因 FROM users WHERE id = :me`,
  认证申请: `SELECT ${valueName('kind', { gr: '个人', qy: '企业', js: '角色' })} AS 类型,
      ${valueName('status', { 1: '审核中', 2: '已认证', 3: '未通过' })} AS 状态, reason AS 原因, data AS 材料, created_at AS 申请时间,
      decided_at AS 审核时间 FROM applications WHERE user_id = :me`,
  发布的内容: `SELECT c.id AS 编号, ${valueName('c.kind', KIND_NAMES)} AS 类型, iif(c.public, '', '未公开') AS 状态, c.remark AS 审核意见, c.title AS 标题,
      c.body AS 正文, c.imgs AS 文件, c.city AS 城市, c.place AS 地点, c.address AS 地址, c.data AS 其他,
      (SELECT json_group_array(json_object('名称', name, '项目', item, '价格', price / 100.0)) FROM skus WHERE content_id = c.id AND gone = 0) AS 规格,
      e.row ->> 'title' AS 未发布的标题,
      e.row ->> 'body' AS 未发布的正文, e.row ->> 'imgs' AS 未发布的文件,
      c.start_at AS 开始时间, c.end_at AS 结束时间, c.created_at AS 创建时间, c.published_at AS 发布时间
    FROM content c LEFT JOIN edits e ON e.content_id = c.id WHERE c.user_id = :me AND c.deleted_at IS NULL`,
  评论和弹幕: `SELECT ${QUOTED_TITLE} AS 评论的内容, r.body AS 评论, r.imgs AS 图片, r.score AS 评分, r.city AS 城市, r.created_at AS 发表时间
    FROM comments r JOIN content c ON c.id = r.content_id WHERE r.user_id = :me AND r.deleted_at IS NULL`,
  发送的消息: `SELECT ifnull(s.name, (SELECT group_concat(u.nickname) FROM members m JOIN users u ON u.id = m.user_id
        WHERE m.chat_id = s.id AND m.user_id <> :me AND s.kind = 'user')) AS 会话,
      iif(c.id, '${GONE}', x.content) AS 消息, iif(c.id, NULL, x.media) AS 文件, x.created_at AS 发送时间
    FROM chats s JOIN messages x ON x.chat_id = s.id
      LEFT JOIN content c ON x.type = ${MESSAGE.share} AND c.id = linked_id(x.content) AND NOT ${SHOWN_ON_CARDS}
    WHERE x.user_id = :me AND x.recalled_at IS NULL AND x.type <> ${MESSAGE.system}
      AND s.id IN (SELECT chat_id FROM members WHERE user_id = :me)`,
  创建的群聊: `SELECT name AS 名称, avatar AS 头像, intro AS 简介, notice AS 公告, created_at AS 创建时间 FROM chats
    WHERE owner_id = :me AND closed_at IS NULL`,
  订单和票券: `SELECT no AS 编号, title AS 名称, sku_name AS 规格, qty AS 数量, total / 100.0 AS 金额, status AS 状态, travel AS 出行日期,
      people AS 参与人, contact AS 联系人, documents AS 材料, created_at AS 下单时间 FROM orders WHERE buyer_id = :me`,
  名片交换: `SELECT u.nickname AS 对方, iif(c.from_id = :me, '发出', '收到') AS 申请,
      ${valueName('c.status', { 0: '待处理', 1: '已交换', 2: '已拒绝' })} AS 状态, c.created_at AS 申请时间
    FROM cards c JOIN users u ON u.id = c.from_id + c.to_id - :me WHERE c.from_id = :me OR c.to_id = :me`,
  '关注、收藏、点赞和浏览': `SELECT ${valueName('m.kind', { like: '点赞', collect: '收藏', go: '想去', nolike: '不感兴趣', view: '浏览', clike: '点赞评论', follow: '关注', block: '拉黑', hide: '删除消息' })} AS 操作,
      CASE WHEN m.kind IN('follow', 'block') THEN (SELECT nickname FROM users WHERE id = m.target_id)
        WHEN m.kind IN('clike', 'hide') THEN m.target_id
        ELSE (SELECT ${QUOTED_TITLE} FROM content c WHERE c.id = m.target_id) END AS 对象, m.at AS 操作时间
    FROM marks m WHERE m.user_id = :me AND m.closed_id IS NULL`,
  搜索记录: 'SELECT word AS 搜索, at AS 搜索时间 FROM searches WHERE user_id = :me',
  表情: 'SELECT label AS 名称, url AS 图片 FROM stickers WHERE user_id = :me',
  举报: 'SELECT reason AS 原因, info AS 说明, created_at AS 举报时间 FROM reports WHERE user_id = :me',
  系统通知: `SELECT title AS 标题, content AS 通知, created_at AS 通知时间 FROM notices
    WHERE user_id = :me AND type IN(${NOTICE.system}, ${NOTICE.activity})`,
  登录: `SELECT ip AS 网络地址, at AS 登录时间 FROM own_addresses WHERE user_id = :me`,
}

type Row = Record<string, string | number | null>

/**
 * `pre-wrap` matters: `readable` separates entries with line breaks, which a browser would
 * otherwise collapse into spaces.
 */
const STYLE = `body { max-width: 720px; margin: auto; padding: 16px; font: 16px/1.6 sans-serif; overflow-wrap: anywhere }
  dl { display: grid; grid-template-columns: 8em 1fr; margin: 0; padding: 12px 0; border-top: 1px solid #ddd }
  dt { color: #646f7e } dd { margin: 0; white-space: pre-wrap } img { max-width: 200px; max-height: 200px }`

/** Writes everything stored about a user into a new folder: a page for any browser, and the user's files. */
export function copyUserData({ db, filesDir }: Context, userId: number, folder: string): void {
  // Checked before anything is written, since an existing `index.html` would be overwritten and
  // older files would stay mixed in with the new ones.
  if (existsSync(folder)) fail(409, `${folder} is there already: the copy needs a new folder.`)
  const sections = Object.entries(SECTIONS).map(([heading, sql]) => {
    const rows = db.all<Row>(sql, { me: userId })
    return rows.length ? `<h2>${heading}</h2>\n${rows.map(rowHtml).join('\n')}` : ''
  })
  // Headings go in unescaped, as they are constants from `SECTIONS`. Stored values have been
  // through `escapeHtml` in `rowHtml`.
  const page = `<!doctype html>
<html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>柏舟集个人信息副本</title>
<style>${STYLE}</style>
<h1>柏舟集个人信息副本</h1>
<p>${timeText(Date.now())}</p>
${sections.filter(Boolean).join('\n')}
</html>
`
  // No other step creates the two folders, so both calls have to come before the page and the
  // files are written.
  restrictFolder(join(folder, 'files'))
  restrictFolder(folder)
  writeFileSync(join(folder, 'index.html'), page)
  // AND binds tighter than OR: the user's own files are all taken, private or not, even if the
  // page doesn't mention them. Files of others need both `private = 0` and a key on the page, such
  // as a picture by someone else in a message of the user.
  const keys = db.column<string>(
    'SELECT key FROM files WHERE user_id = ? OR private = 0 AND key IN (SELECT value FROM json_each(?))',
    userId,
    JSON.stringify(fileKeysIn(page)),
  )
  // A key whose file is absent from the disk is skipped, as `copyFileSync` would throw and leave
  // the remaining files uncopied.
  for (const key of keys)
    if (existsSync(join(filesDir, key))) copyFileSync(join(filesDir, key), join(folder, 'files', key))
}

function rowHtml(row: Row): string {
  const fields = Object.entries(row).map(([label, value]) => {
    // The label's ending picks the format, so renaming a column in `SECTIONS` can change how its
    // value is read. `发布时间` is formatted as a time and `未发布的正文` as HTML, while `金额`, which is 12.5
    // for a stored total of 1250, passes through `parsed` and becomes the text "12.5".
    const text = label.endsWith('时间')
      ? timeText(value as number | null)
      : label.endsWith('正文')
        ? htmlToText(value)
        : readable(parsed(value))
    // Empty text drops the whole field: gender 0 is named '' and vanishes, but a number 0 is the
    // text "0" by now and stays. Escaping comes before `withFiles`, because the links it adds
    // would otherwise be escaped too.
    return text && `<dt>${label}<dd>${withFiles(escapeHtml(text))}`
  })
  return `<dl>${fields.filter(Boolean).join('')}</dl>`
}

/** A value as text. Lists and records get a line for each entry. */
function readable(value: unknown): string {
  // Entries that turn out empty leave no blank line: ["a", null, "b"] gives two lines.
  if (Array.isArray(value)) return value.map(readable).filter(Boolean).join('\n')
  if (value === null || typeof value !== 'object') return String(value ?? '')
  // A record such as {"名称": "A", "项目": "", "价格": 12.5} gives the lines "名称: A" and "价格: 12.5".
  return Object.entries(value)
    .map(([name, part]) => [name, readable(part)])
    .filter(([, text]) => text)
    .map(([name, text]) => `${name}: ${text}`)
    .join('\n')
}

/** Lists and records are stored as JSON. */
function parsed(value: string | number | null): unknown {
  try {
    // Only a leading bracket or brace leads to parsing. Without this test, a nickname such as
    // "1e3" would turn into the number 1000.
    return /^[[{]/.test(String(value)) ? JSON.parse(String(value)) : value
  } catch {
    return value // a user's text that only begins like JSON
  }
}

/**
 * A single pass, so the ampersands it inserts aren't escaped again. Quotation marks stay as they
 * are, so the result fits between tags but not in an attribute value.
 */
const escapeHtml = (text: string): string =>
  text.replace(/[&<>]/g, (character) => `&#${character.charCodeAt(0)};`)

/** Shows pictures, and links to other files. */
const withFiles = (html: string): string =>
  html.replace(new RegExp(`(${KEY_PATTERN});?`, 'g'), (_text, key: string) =>
    /\.(jpe?g|png|gif|webp)$/.test(key)
      ? `<a href="files/${key}"><img src="files/${key}" alt=""></a>`
      : `<a href="files/${key}">${key}</a>`,
  )
