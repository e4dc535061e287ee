/**
 * Outside addresses and keys, fixed when the app is built. Without one the page's own origin answers, where the
 * back-end has all of these services.
 */
const {
  VITE_USER_SERVICE,
  VITE_USER_SERVICE_2,
  VITE_FARM_RECORDS,
  VITE_MAP_SERVICE,
  VITE_MAP_KEY,
  VITE_CONTENT_HOST,
  VITE_PRICE_HOST,
  VITE_MESSENGER_APP,
  VITE_DEALER_MESSENGER_APP,
  VITE_MALL_MESSENGER_ACCOUNT,
  VITE_MESSENGER_AUTHORISATION,
  VITE_MALL_SERVICE,
  VITE_MERCHANT_ID,
  VITE_MERCHANT_ACCOUNT,
  VITE_MERCHANT_KEY,
  VITE_SERVICE_ACCOUNT,
  VITE_SERVICE_ASSISTANT,
  VITE_HOTLINE,
} = import.meta.env as Record<string, string | undefined>

export const settings = {
  userService: VITE_USER_SERVICE ?? '',
  /** Second address of the user service, asked for the environment data alone. */
  uicServerUrl: VITE_USER_SERVICE_2 ?? VITE_USER_SERVICE ?? '',
  /** For the import of a herd, while the log-in has named no address. */
  farmRecords: VITE_FARM_RECORDS ?? '',
  mapService: VITE_MAP_SERVICE ?? '',
  mapKey: VITE_MAP_KEY ?? '',
  contentHost: VITE_CONTENT_HOST ?? '',
  /** Of the pages with regional prices. */
  priceHost: VITE_PRICE_HOST ?? '',
  /** Who stands in the record of an immunisation that was given up. */
  giveUpOperator: '放弃免疫',
  /** Under which the messenger knows this app. */
  messengerApp: VITE_MESSENGER_APP ?? 'wx0000000000000000',
  dealerMessengerApp: VITE_DEALER_MESSENGER_APP ?? 'wx0000000000000001',
  /** Under which the messenger knows the mall, where it asks its users, and the mall without an address of its own. */
  mallMessengerAccount: VITE_MALL_MESSENGER_ACCOUNT ?? 'wx60c3e8a1f5b2d97a',
  messengerAuthorisation: VITE_MESSENGER_AUTHORISATION ?? '',
  mallService: VITE_MALL_SERVICE ?? '',
  /** Who is paid through the wallet; the key is the public one. */
  merchant: {
    partner: VITE_MERCHANT_ID ?? '',
    seller: VITE_MERCHANT_ACCOUNT ?? '',
    rsaPublic: VITE_MERCHANT_KEY ?? '',
  },
}

/** Where users get help; an empty one is not offered. */
export const contacts = {
  account: VITE_SERVICE_ACCOUNT ?? '',
  assistant: VITE_SERVICE_ASSISTANT ?? '',
  hotline: VITE_HOTLINE ?? '',
}

export const APP_ID = 'FLGJ'
