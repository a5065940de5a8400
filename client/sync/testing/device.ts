// Simulates devices that share an account.
import { createTestSnapshot } from '@/desktop/main/testing/test-store';
import type { DesktopMaterial } from '@/desktop/shared/materials';
import type { Service } from '@/service';
import { TestClient } from '@/service/testing/client';
import { type HostedPage, startHostedPage } from '../../testing/hosted-page';
import { DesktopCloudSyncManager } from '../cloud-sync-manager';

export const FREE_ACCOUNT = 'free@glimbra.example';
export const EMPTY_ACCOUNT = 'empty@glimbra.example';

/** An instance of the application with its own data folder. */
export class Device {
  readonly manager = new DesktopCloudSyncManager();

  constructor(readonly page: HostedPage) {}

  static async start(service: Service, email: string | null = FREE_ACCOUNT): Promise<Device> {
    return new Device(await startHostedPage(service, email));
  }

  get bridge() {
    return this.page.bridge;
  }

  async sync() {
    this.page.enter();
    await this.manager.startFullSync();
    return this.manager.getState();
  }

  importImage(name: string): Promise<DesktopMaterial> {
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><title>${name}</title></svg>`;
    return this.bridge.materials.importBytes({ data: Buffer.from(svg), fileName: `${name}.svg` });
  }

  exportIcons({ id, assetUrl }: DesktopMaterial, exportId: string | null = 'export_1') {
    const snapshot = createTestSnapshot({ currentSourceImageId: id, currentSourceImageUrl: assetUrl });
    return this.bridge.history.create('First', snapshot, exportId, 'data:,preview');
  }

  async names() {
    return (await this.bridge.materials.list()).map(({ displayName }) => displayName).toSorted();
  }

  async exports() {
    return (await this.bridge.history.list()).map(({ displayName }) => displayName).toSorted();
  }
}

/** Lists the names of the account's images and exports, and returns a signed-in client. */
export async function inspectCloud(service: Service, email = FREE_ACCOUNT) {
  const client = new TestClient(service.origin);
  await client.signIn(email);
  const list = async (path: string, key: string) =>
    ((await client.get(path)).body[key] as { displayName: string | null; filename?: string }[])
      .map(({ displayName, filename }) => displayName ?? filename)
      .toSorted();
  return {
    client,
    images: await list('/api/materials/all?limit=100', 'materials'),
    exports: await list('/api/history', 'generations'),
  };
}
