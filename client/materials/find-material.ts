import { getDesktopBridge } from '@/desktop/bridge/client.page';
import type { DesktopMaterial } from '@/desktop/shared/materials';

export async function findMaterial(id: string): Promise<DesktopMaterial | undefined> {
  const materials = await getDesktopBridge()?.materials.list({ id });
  return materials?.find((material) => material.id === id);
}
