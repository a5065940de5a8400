import { deleteDB } from 'idb';

/** Await this before each test because the databases outlive the page. */
export async function clearPageDatabases(): Promise<void> {
  await Promise.all(['glimbra-materials', 'glimbra-history'].map((name) => deleteDB(name)));
}
