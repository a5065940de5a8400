import type { UiDictionary } from '../ui-dictionary';

export const common: UiDictionary['common'] = {
  save: '保存',
  cancel: '取消',
  delete: '删除',
  edit: '编辑',
  change: '更改',
  loading: '加载中…',
  error: '出错了',
  success: '成功',
  confirm: '确认',
  back: '返回',
  close: '关闭',
  apply: '应用',
  reset: '重置',
  download: '下载',
  upload: '上传',
  preview: '预览',
  next: '下一步',
  previous: '上一步',
  done: '完成',
  copied: '已复制',
  support: '客服',
  portalOpenFailed: '无法打开账单页面',
  portalOpenFailedHint: '请检查网络后重试。',
  checkoutOpenFailed: '无法打开付款页面',
  checkoutOpenFailedHint: '请检查网络后重试。',
};

export const siteNotices: UiDictionary['siteNotices'] = {
  appUpdate: {
    title: '有新版本',
    description: '刷新页面即可使用最新版 Glimbra。',
    action: '刷新',
    actionPending: '刷新中…',
    actionAlt: '刷新页面以更新 Glimbra',
  },
  tosUpdate: {
    badge: '政策更新',
    title: '条款已更新',
    description: '涉及 AI 内容审核、计费、桌面版更新和隐私。',
    review: '查看条款',
    dismiss: '关闭',
    updatedOn: '更新于 {date}',
  },
};

export const errors: UiDictionary['errors'] = {
  generic: '出了点问题',
  network: '无法连接 Glimbra，请检查网络后重试。',
  unauthorized: '请先登录。',
  notFound: '找不到内容',
  serverError: 'Glimbra 服务暂时异常，请稍后再试。',
  tryAgain: '重试',
  concurrentJobLimit: '同时进行的任务已达上限',
  concurrentJobLimitMessage: '最多可同时进行 {max} 个 AI 生成任务，请等待现有任务完成。',
};
