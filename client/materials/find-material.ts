import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';

/** The user's material with this id; undefined when there is none, or no host. */
export async function findMaterial(id: string): Promise<DesktopMaterial | undefined> {
  const materials = await getDesktopBridge()?.materials.list({ id });
  return materials?.find((material) => material.id === id);
}
