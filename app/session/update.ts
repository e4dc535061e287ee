/** Newer versions of the app: the start page asks for them, downloads the package and hands it to the phone. */
import { alert, closePopover, confirm, exitApp, here, run } from '@phone/page'
import { deleteFile, download, fileExists, installPackage } from '@phone/files'
import type { checkUpdate } from '@contract/account'
import type { Reply } from '@contract/action'
import { connectFail } from '@/framework/messages'
import { openPop } from '@/framework/popups'
import { parsed } from '@/framework/requests'
import { ExStorage, write } from '@/framework/storage'
import type { bizUser } from '@/services/bizUser'

export type Update = NonNullable<Reply<typeof checkUpdate>['data']>

/** Where the package goes, without its ending. */
export const packageOf = ({ version }: Update) => `/sdcard/丰栏管家${version}`

/** Both end up in orders to the phone. */
const isSound = ({ version, downloadUrl }: Update) =>
  /^[\d.]+$/.test(version) && /^https?:\/\//.test(downloadUrl.trim())

/** The version without which nobody may go on. */
let required: Update | null = null
export const mustUpdate = () => required !== null

export function checkForUpdate(user: bizUser, version: string) {
  user.getUpdataInfo(
    'qx_flgj',
    version,
    answer => {
      const { result, data } = parsed(answer)
      if (result !== -9 || !data || !isSound(data)) return
      // The version of what runs in a browser doesn't rise with it.
      if (ExStorage.Get('installedPackage') === `${packageOf(data)}.apk`) return
      if (data.must === 1) required = data
      write('upData', data)
      openPop('QX_updatePop')
    },
    () => void connectFail('检查更新失败'),
  )
}

/** Whether the file at the path is whole: one that was broken off may lie there too. */
const isWhole = async (path: string) => ExStorage.Get('downLoadSucc') === '1' && (await fileExists(path))

export async function installRequired() {
  if (!required) return
  const path = packageOf(required)
  if (!(await isWhole(`${path}.apk`))) return downloadApk(required.downloadUrl, '1001', path)
  await alert('提示', '发现新版本,点击安装')
  PUB_installApp(`${path}.apk`)
}

export async function downloadApk(address: string, _id: string, name: string) {
  const path = `${name}.apk`
  const whole = await isWhole(path)
  closePopover('QX_updatePop')
  if (whole || (await load(address.trim(), path))) PUB_installApp(path)
}

async function load(address: string, path: string) {
  const progress = { window: here.window, popover: 'QX_progressPOP' }
  for (;;) {
    await deleteFile(path)
    ExStorage.Set('downLoadSucc', 0)
    ExStorage.Set('progTitle', '正在下载')
    openPop('QX_progressPOP')
    const completed = await download(address, path, percent => run(progress, 'setProgress', percent))
      .completed
    closePopover('QX_progressPOP')
    if (completed) {
      ExStorage.Set('downLoadSucc', 1)
      return true
    }
    if ((await confirm('提示', '下载出错,是否重新下载', ['重新下载', '取消'])) !== 0) {
      exitApp()
      return false
    }
  }
}

let soon: ReturnType<typeof setTimeout> | undefined
/** The pop-ups are gone by the time the phone asks whether to install. */
function PUB_installApp(path: string) {
  clearTimeout(soon)
  soon = setTimeout(async () => {
    if (!(await installPackage(path))) return
    ExStorage.Set('installedPackage', path)
    required = null
  }, 3000)
}
