/*
 * Holds the built-in list of personal data that the service may collect, with the purpose of each
 * item. Its text is put together once, when the module loads: the shared login lifetimes and the
 * operator's email address are inserted into the strings. `LEGAL_DOCS` files the document under
 * its `code`, and `legalDocMixin` shows it as long as neither the server nor the cache has
 * supplied a valid one.
 */
import { LOGIN_CODE_MINUTES, LOGIN_DAYS } from '#shared/loginLifetimes'
import { OPERATOR } from './operator'
import type { LegalDoc } from './types'

/**
 * The `code` links several places: it is the key in `LEGAL_DOCS`, what a page returns from
 * `legalDocCode()`, the end of the cache key, and what a server reply must repeat to be accepted.
 * Renaming it here alone leaves pages that ask for 'info_list' with the empty document as their
 * fallback. Keep the lifetimes as constants: if LOGIN_DAYS were 30, the item on login addresses
 * would read 保存30天, and a typed number would not follow a change.
 */
export const infoList: LegalDoc = {
  code: 'info_list',
  navTitle: '个人信息收集和使用清单',
  layout: 'list',
  docTitle: '',
  metaLine: '',
  intro:
    '这里列出柏舟集可能收集的个人信息和用途。只有在您使用相应功能时，我们才会收集该项信息；您没有填写、没有授权的，我们不会收集。',
  blocks: [
    {
      type: 'group',
      title: '账号与登录',
      items: [
        { title: '手机号码', desc: '注册、登录和找回账号，接收验证码' },
        { title: '短信验证码', desc: `确认手机号由您本人使用，${LOGIN_CODE_MINUTES}分钟内有效` },
        { title: '登录密码', desc: '您设置密码后用于登录；单向加密保存，我们无法看到原文' },
      ],
    },
    {
      type: 'group',
      title: '个人资料',
      items: [
        { title: '头像与主页封面', desc: '展示在您的主页、作品和名片上' },
        { title: '昵称与柏舟号', desc: '让其他用户认出和找到您' },
        { title: '所在城市', desc: '展示在主页和名片上，可设为不公开' },
        { title: '职业、行业与公司', desc: '展示在主页和名片上，用于匹配同行；职业和行业可设为不公开' },
        { title: '电子邮箱', desc: '展示在名片上，或绑定账号后用于验证身份' },
        { title: '性别与生日', desc: '完善主页资料，均可不填写' },
        { title: '简介与标签', desc: '向其他用户介绍您，并用于推荐活动' },
      ],
    },
    {
      type: 'group',
      title: '实名与企业认证',
      items: [
        { title: '姓名、身份证号与证件照片', desc: '个人认证时核实身份，不公开展示' },
        {
          title: '营业执照与法定代表人信息',
          desc: '企业认证时核实企业名称、统一社会信用代码和法定代表人身份',
        },
        { title: '角色证明材料', desc: '申请主办方、服务商等角色时核实资质' },
      ],
    },
    {
      type: 'group',
      title: '发布与互动',
      items: [
        { title: '作品', desc: '保存和展示您发布的图文、视频、问答、活动和展会信息' },
        { title: '评论与弹幕', desc: '展示在相应的内容下，并通知作者' },
        { title: '点赞、收藏、关注、搜索与浏览记录', desc: '生成您的列表，推荐您可能感兴趣的内容' },
        { title: '私信与群聊', desc: '把文字、图片、语音、视频和文件送达对方，并保存聊天记录' },
        { title: '名片交换记录', desc: '显示您发出、收到和已经交换的名片' },
      ],
    },
    {
      type: 'group',
      title: '位置',
      items: [
        { title: '精确位置', desc: '经您授权后查找附近的展会、活动和同行，或为作品标注地点；只保存最近一次' },
        { title: '预设城市', desc: '没有精确位置时使用，不收集您的信息' },
      ],
    },
    {
      type: 'group',
      title: '预订与报名',
      items: [
        {
          title: '展会门票与展位',
          desc: '观展人或参展联系人的姓名、手机号、邮箱、公司和证件信息，用于向主办方预订',
        },
        {
          title: '展团与签证订单',
          desc: '出行人和预订人的姓名、联系方式和证件信息，用于由服务商联系您并办理服务',
        },
        { title: '活动报名', desc: '报名人的姓名、手机号和证件信息，用于由活动发起人确认名额' },
      ],
    },
    {
      type: 'group',
      title: '账号安全',
      items: [{ title: '登录地址', desc: `登录时的网络地址和时间，用于识别异常登录，保存${LOGIN_DAYS}天` }],
    },
    {
      type: 'group',
      title: '系统权限',
      items: [
        { title: '定位', desc: '查看附近内容、匹配同行、发布时选择地点' },
        { title: '相机', desc: '扫描二维码、拍摄照片和视频' },
        { title: '相册与文件', desc: '选择要发布或发送的图片、视频和文件' },
        { title: '麦克风', desc: '录制语音消息' },
        { title: '剪贴板', desc: '在您点击复制时写入链接或文字，不读取其中的内容' },
        { title: '存储空间', desc: '保存草稿、缓存图片，以及您下载的文件' },
      ],
    },
  ],
  footNote: `您可以随时在系统设置中关闭权限；如有疑问，请联系 ${OPERATOR.email}。`,
}
