/** The addresses that the mall's goods go to. Each belongs to an area; only those of the farm's area can be used. */
import { ref } from 'vue'
import type { ManageArea, Receiver } from '@contract/mall'
import { receiverProblem } from '@contract/rules'
import { accepted, ask } from '@/framework/requests'
import { bizQXMall } from './bizQXMall'
import { useProblem } from './problem'

export type TypedAddress = Pick<Receiver, 'consignee' | 'phone' | 'address' | 'zipCode' | 'theDefault'>

/** An emoji is one. */
export const signs = (text: string) => [...text].length
/** Why an address can't be saved. */
export const addressProblem = (typed: TypedAddress, area: ManageArea | null) =>
  receiverProblem(typed) ?? (area?.fullName ? undefined : '抱歉，区域信息不正确')

export function useAddressBook() {
  const service = new bizQXMall()
  const area = ref<ManageArea | null>(null)
  const addresses = ref<Receiver[]>([])
  /** For the first time. */
  const loading = ref(false)
  const { problem, heard } = useProblem()
  const busy = ref(false)

  let asked = 0
  async function load() {
    const mine = ++asked
    loading.value = !area.value
    const reply = await ask(service.getAddressList, {})
    if (mine !== asked) return
    loading.value = false
    const answer = heard(reply)
    if (!answer) return
    area.value = answer.data.manageArea
    addresses.value = answer.data.receiverList
  }
  /** One change at a time; true when it was accepted. */
  async function change(send: () => Promise<{ result: number; msg?: string }>) {
    if (busy.value) return false
    busy.value = true
    const done = accepted(await send())
    busy.value = false
    return !!done
  }
  const forWire = ({ theDefault, ...texts }: TypedAddress) => ({ ...texts, theDefault: String(theDefault) })

  return {
    area,
    addresses,
    loading,
    problem,
    busy,
    load,
    isUsable: (address: Receiver) => address.manageAreaId === area.value?.id,
    /** Of the book, or a new one without an id. */
    save: (typed: TypedAddress, id?: number) =>
      change(() =>
        id
          ? ask(service.updateAddress, { updatedAddress: { id, ...forWire(typed) } })
          : ask(service.saveAddress, {
              ...forWire(typed),
              areaName: area.value!.fullName,
              manageAreaId: area.value!.id,
            }),
      ),
    async makeDefault(address: Receiver) {
      if (address.theDefault) return
      const { id, consignee, phone, address: street, zipCode } = address
      const updatedAddress = { id, consignee, phone, address: street, zipCode, theDefault: 'true' }
      if (await change(() => ask(service.updateAddress, { updatedAddress }))) await load()
    },
    async remove({ id }: Receiver) {
      if (!(await change(() => ask(service.deleteAddress, { receiverId: id })))) return
      addresses.value = addresses.value.filter(address => address.id !== id)
      // Another one may be the default now.
      await load()
    },
  }
}
export type AddressBook = ReturnType<typeof useAddressBook>
