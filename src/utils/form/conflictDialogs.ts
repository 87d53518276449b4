import * as dialogs from '@/platform/dialogs'

/** The user's answer to a version conflict; undefined if they chose neither. */
type Choice = 'overwrite' | 'saveAsNew' | undefined

/** Version conflict: the entry was changed elsewhere. Asks whether to replace it or keep both versions. */
export async function askToOverwrite(): Promise<Choice> {
  const { confirmed, isDismissed } = await dialogs.modal({
    title: '内容已在别处修改',
    content: '这里还有未保存的内容，用它替换别处的修改，还是两份都保留？',
    confirmText: '用这里的',
    cancelText: '保留两份',
  })
  if (isDismissed) return undefined
  return confirmed ? 'overwrite' : 'saveAsNew'
}

/** Version conflict: the entry was deleted elsewhere. */
export async function askToSaveAsNew(): Promise<Choice> {
  const { confirmed } = await dialogs.modal({
    title: '原内容已被删除',
    content: '您在这里写的还在，可以另存为一篇新的。',
    confirmText: '另存为新的',
  })
  return confirmed ? 'saveAsNew' : undefined
}
