/** The way from a listed record to the form that changes it. */
import { expose, here, openWindow } from '@phone/page'
import { openPop } from '@/framework/popups'
import { mayChange } from '@/framework/roles'
import { ExStorage, write } from '@/framework/storage'

interface Change {
  /** The name under which this page hears the answer to the warning. */
  listener: string
  warning: string
  /** The window that changes the record, and the key under which it finds it. */
  form: string
  key: string
}

/** Lets the user change a listed record, once the warning is confirmed. */
export function useChange({ listener, warning, form, key }: Change) {
  function cbRemind(answer: 'confirm' | 'cancel') {
    if (answer === 'confirm') openWindow(form)
    else ExStorage.Remove(key)
  }
  expose({ [listener]: { cbRemind } })
  return (record: object) => {
    if (!mayChange()) return
    write(key, record)
    write('remindPop', {
      data: { popTitle: warning, cancelTxt: '取消', confirmTxt: '确定' },
      sourceName: here.window,
      sourcePopName: here.popover,
      sourceObj: listener,
      sourceHandler: 'cbRemind',
    })
    openPop('QX_remindPop')
  }
}
