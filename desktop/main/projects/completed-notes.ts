// Some exported text files are for the user to complete, such as a resource script. An existing one is never replaced.
import { platforms } from '@/lib/generator/presets';
import type { ProjectFolder } from './folder';
import type { ProjectAdaptation } from './project-adaptation';

const NOTES = platforms.flatMap(({ notes = [] }) => notes);

export async function keepCompletedNotes(project: ProjectFolder, paths: readonly string[]): Promise<ProjectAdaptation> {
  const kept: string[] = [];
  const obstacles: string[] = [];
  for (const { name, iconName } of NOTES) {
    if (iconName === undefined || !paths.includes(name)) continue;
    const text = await project.readText(name);
    if (text === null) continue;
    kept.push(name);
    if (!text.includes(iconName)) obstacles.push(name);
  }
  return { kept, obstacles };
}
