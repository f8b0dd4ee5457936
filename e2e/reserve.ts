/** Runs in the page. The size of what the phone keeps for its start and for what its user does. */
export async function reserve(): Promise<number> {
  const root = await navigator.storage.getDirectory();
  const folder = await (await root.getDirectoryHandle('device')).getDirectoryHandle('reserve', { create: true });
  let size = 0;
  const files = folder.values() as unknown as AsyncIterable<FileSystemFileHandle>;
  for await (const file of files) size += (await file.getFile()).size;
  return size;
}
