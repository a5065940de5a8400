import type { StorageNamespace } from '@/desktop/shared/status';
import type { SecretsHost } from '../storage-helpers';
import { Account } from './account';
import { AssetFiles } from './asset-files';
import { CookieJar } from './cookie-jar';
import type { Connection } from './database';
import { DeviceIdentity } from './device-identity';
import { ExportLog } from './export-log';
import { History } from './history';
import { LocalMcpToken } from './local-mcp-token';
import { MaterialImport } from './material-import';
import { MaterialReferences } from './material-references';
import { Materials } from './materials';
import { OwnerRecords } from './owner-records';
import { Projects } from './projects';
import { RemoteMaterials } from './remote-materials';
import { SensitiveSettings } from './sensitive-settings';
import { Settings } from './settings';
import { getAssetHash, SmallImages } from './small-images';
import { SyncJobs } from './sync-jobs';
import { UploadNotes } from './upload-notes';

export function assembleStore(db: Connection, assetsPath: string, smallImagesPath: string, host: SecretsHost) {
  const settings = new Settings(db);
  const sensitive = new SensitiveSettings(settings, host);
  const account = new Account(settings);
  const getActiveNamespace = (): StorageNamespace => account.namespace();

  const projects = new Projects(db);
  const jobs = new SyncJobs(db);
  const uploads = new UploadNotes(jobs);
  const history = new History(db, jobs);

  const smallImages = new SmallImages(smallImagesPath);
  const assets = new AssetFiles(assetsPath, (name) => smallImages.remove(getAssetHash(name)));
  const imports = new MaterialImport(db, assets, jobs, uploads, getActiveNamespace);
  const materials = new Materials(db, assets, history, jobs, uploads);
  const ownerRecords = new OwnerRecords(settings, materials);
  const references = new MaterialReferences(db, history, projects, ownerRecords);
  return {
    settings,
    sensitive,
    account,
    cookies: new CookieJar(sensitive),
    device: new DeviceIdentity(settings, sensitive),
    mcpToken: new LocalMcpToken(db, settings, sensitive),
    ownerRecords,
    projects,
    jobs,
    uploads,
    history,
    exportLog: new ExportLog(db),
    references,
    smallImages,
    assets,
    imports,
    materials,
    remoteMaterials: new RemoteMaterials(db, imports, jobs, uploads, references),
  };
}
