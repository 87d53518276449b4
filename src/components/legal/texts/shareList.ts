/*
 * Holds the built-in list of third parties that may receive personal data, on which occasion and
 * which data. It is a constant that `LEGAL_DOCS` files under its `code`, and the operator's email
 * address is inserted into the footnote when the module loads.
 */
import { OPERATOR } from './operator'
import type { LegalDoc } from './types'

/**
 * In the groups, `tag` and `tagType` go in pairs, 必要 with red and 主动 with blue, and the intro
 * explains both words to the reader, so a new tag needs a change there too. The last block is a
 * notice with `text` and no `items`, so code that walks through the blocks has to look at `type`
 * first.
 */
export const shareList: LegalDoc = {
  code: 'share_list',
  navTitle: '个人信息第三方共享清单',
  layout: 'list',
  docTitle: '',
  metaLine: '',
  intro:
    '这里列出哪些第三方可能收到您的个人信息。标为「必要」的，是提供相应功能不可缺少的；标为「主动」的，只在您自己操作时发生。',
  blocks: [
    {
      type: 'group',
      title: '技术服务商',
      tag: '必要',
      tagType: 'red',
      desc: '受我们委托处理信息，不得用于其他目的。',
      items: [
        {
          title: '文件存储服务',
          status: '接入后，上传图片、视频和文件时',
          desc: '您上传的文件和上传时的网络地址',
        },
        { title: '短信服务', status: '接入后，获取验证码时', desc: '您的手机号码和验证码' },
        {
          title: '地图服务',
          status: '查看地图、选择地点时',
          desc: '所查询的坐标或地名；地图图片由您的设备直接加载，因此包括网络地址',
        },
      ],
    },
    {
      type: 'group',
      title: '内容分享平台',
      tag: '主动',
      tagType: 'blue',
      desc: '只在您点击分享并选择该应用时提供。',
      items: [
        { title: '微信', status: '分享给好友或朋友圈时', desc: '所分享内容的标题、摘要、图片和链接' },
        { title: 'QQ', status: '分享给好友时', desc: '所分享内容的标题、摘要、图片和链接' },
      ],
    },
    {
      type: 'group',
      title: '展会主办方与服务商',
      tag: '主动',
      tagType: 'blue',
      desc: '只在您提交预订、订单或报名时提供。',
      items: [
        {
          title: '展会与活动主办方',
          status: '预订门票、展位或报名活动时',
          desc: '您在表单中填写的姓名、手机号、邮箱、公司和证件信息',
        },
        {
          title: '展团与签证服务商',
          status: '提交订单时',
          desc: '出行人和预订人的姓名、联系方式、证件信息和备注',
        },
      ],
    },
    {
      type: 'group',
      title: '法律要求',
      tag: '必要',
      tagType: 'red',
      desc: '只在依法必须提供时发生。',
      items: [
        {
          title: '司法机关与行政机关',
          status: '依法提出要求时',
          desc: '法律文书或法定程序所要求的信息，以必要的范围为限',
        },
      ],
    },
    {
      type: 'notice',
      title: '共享信息的安全',
      text: '我们只提供实现目的所必需的信息，并要求受托方采取加密、权限控制等保护措施。主办方和服务商收到您提交的信息后，会按照其自己的规则处理；您可以向对方要求查看、更正或删除。',
    },
  ],
  footNote: `柏舟集没有接入第三方广告或统计程序；如有疑问，请联系 ${OPERATOR.email}。`,
}
