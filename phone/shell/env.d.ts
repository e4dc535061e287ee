declare const __APP_VERSION__: string
/** Another one for each build. */
declare const __BUILD__: string
