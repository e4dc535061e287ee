/** Lists that this service gives as a whole. */
import { computed, ref, watch } from 'vue'
import { PigKind } from '@contract/codes'
import { ExLoader } from '@/framework/loader'
import { usePages } from '@/framework/paging'
import { accepted, type AnyReply } from '@/framework/requests'
import { kindNames } from './kinds'

type Answer<Row> = AnyReply & { data: { obj?: Row[] | null } }

/** `failure` is said when no answer comes; for null the user has been told already. */
export const useWhole = <Row>(
  failure: string,
  ask: () => Promise<Answer<Row> | null>,
  options: Pick<Parameters<typeof usePages<Row>>[0], 'keyOf' | 'keeps'> = {},
) =>
  usePages<Row>({
    ...options,
    first: 1,
    size: Infinity,
    async load() {
      ExLoader.Create()
      const answer = await ask()
      ExLoader.forcesHide()
      return answer && accepted(answer, failure) && (answer.data.obj ?? [])
    },
  })

/** A list for each kind of pigs. Its tab loads it again, and shows meanwhile what it held before. */
export function useKinds<Row>(failure: string, ask: (kind: number) => Promise<Answer<Row>>) {
  const kind = ref<number>(PigKind.Sow)
  const lists = Object.keys(kindNames).map(kind => useWhole(failure, () => ask(Number(kind))))
  const list = computed(() => lists[kind.value - 1])
  watch(list, ({ reload }) => void reload(), { immediate: true })
  return { kind, list }
}
