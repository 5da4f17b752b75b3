/** Runs before each page test file, because the browser keeps its storage from one file to the next. */
localStorage.clear()
sessionStorage.clear()
for (const { name = '' } of await indexedDB.databases()) {
  await new Promise((resolve, reject) => {
    Object.assign(indexedDB.deleteDatabase(name), { onsuccess: resolve, onerror: reject })
  })
}

export {}
