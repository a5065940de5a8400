import { deleteDB } from 'idb';

/** To be awaited before each test: the databases outlive the page. */
export async function clearPageDatabases(): Promise<void> {
  await Promise.all(['glimbra-materials', 'glimbra-history'].map((name) => deleteDB(name)));
}
