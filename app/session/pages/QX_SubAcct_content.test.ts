// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { write } from '@/framework/storage'
import { open, press } from '@/testPage'
import QX_SubAcct_content from './QX_SubAcct_content.vue'

vi.mock('@phone/page')

// The list needs both requests, so each of them fails once while the other is answered.
it.each(['subAccountList', 'oprHistoryList'])(
  'without an answer of %s nobody is told that there are no helpers, and the list can be asked for again',
  async missing => {
    write('QX_UIC', { api: 'http://farm' })
    let away = true
    vi.stubGlobal('fetch', async (address: string) => {
      if (away && address.includes(missing)) throw new Error('no network')
      // One answer serves both requests, with an empty list in either place.
      return Response.json({ result: 1, data: { result: [] }, historyList: [] })
    })
    open(QX_SubAcct_content)
    await vi.waitFor(() => expect(document.body.textContent).toContain('点此重试'))
    // A failed request must not look like an account without helpers.
    expect(document.body.textContent).not.toContain('没有添加任何账号')

    // The network is back, and the same page must now reach the empty list by the retry alone.
    away = false
    await press('没有加载成功，点此重试')
    await vi.waitFor(() => expect(document.body.textContent).toContain('没有添加任何账号'))
    expect(document.body.textContent).not.toContain('点此重试')
  },
)
