/** The farm's vaccines, from which two forms let choose. */
import { shallowRef } from 'vue'
import type { Vaccine } from '@contract/immune'
import type { usePick } from '@/framework/form/pick'
import { ExLoader } from '@/framework/loader'
import { say } from '@/framework/messages'
import { accepted, ask } from '@/framework/requests'
import type { bizImm_VaccMgr } from './bizImm_VaccMgr'

/** They are loaded at once, and again when the page of the vaccines has been open. */
export function useVaccines(immune: bizImm_VaccMgr) {
  const vaccines = shallowRef<Vaccine[]>()
  async function load() {
    ExLoader.Create()
    const answer = accepted(await ask(immune.getVaccList), '获取疫苗列表失败')
    ExLoader.forcesHide()
    if (answer) vaccines.value = answer.data.obj ?? []
  }
  void load()
  return {
    load,
    async chooseVaccine(pick: ReturnType<typeof usePick>) {
      // There was no network when the form opened.
      if (!vaccines.value) await load()
      if (!vaccines.value) return
      if (!vaccines.value.length) return say('你还没有疫苗设置,请添加疫苗设置')
      pick('immuneList', { immuneData: JSON.stringify({ result: 1, data: { obj: vaccines.value } }) })
    },
  }
}
