/** The wallet, for orders of the older store. */
import { payOrder, setMerchant } from '@phone/wallet'
import { settings } from '@/framework/settings'
import { environmentOf, ExStorage } from '@/framework/storage'

/**
 * startPay sets the merchant data at every call, so the wallet gets the token and store address
 * kept at that moment. An empty number starts no payment and gives null.
 */
export const bizAliPay = {
  setPayInfo() {
    setMerchant({
      ...settings.merchant,
      notifyUrl: `${environmentOf('QX_Store')?.api}/api/store/notification/alipay.json`,
      headers: { token: ExStorage.Get('mytoken') },
    })
  },
  async startPay(number: string, amount: string) {
    bizAliPay.setPayInfo()
    return number ? payOrder({ number, amount, subject: 'QX', body: '商品简介 略' }) : null
  },
}
