/** The way from a listed record to the form that changes it. */
import { openWindow } from '@phone/page'
import { handOver } from '@/framework/handOff'
import { openPop } from '@/framework/popups'
import { mayChange } from '@/framework/roles'
import { ExStorage, write } from '@/framework/storage'
import type { StoredKey } from '@/framework/stored'

interface Change {
  /** The name under which this page hears the answer to the warning. */
  listener: string
  warning: string
  /** The window that changes the record, and the key under which it finds it. */
  form: string
  key: StoredKey
}

/** Lets the user change a listed record, once the warning is confirmed. */
export function useChange({ listener, warning, form, key }: Change) {
  return (record: object) => {
    if (!mayChange()) return
    write(key, record)
    const texts = { popTitle: warning, cancelTxt: '取消', confirmTxt: '确定' }
    handOver('remindPop', texts, [listener, 'cbRemind'], (answer: 'confirm' | 'cancel') =>
      answer === 'confirm' ? openWindow(form) : ExStorage.Remove(key),
    )
    openPop('QX_remindPop')
  }
}
