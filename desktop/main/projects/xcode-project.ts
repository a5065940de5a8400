import { isAbsolute, win32 } from 'node:path';

export const isXcodeEntry = (name: string): boolean => name.endsWith('.xcodeproj') || name.endsWith('.xcworkspace');

/** Returns a value that is usable as a path or a name. Null if it has Xcode variables or points outside the project. */
export function normalizeXcodeBuildSettingValue(value: string): string | null {
  const text = value.trim().replace(/^"(.*)"$/s, '$1');
  const isUnusable = text === '' || /\$\(|\.\.|\\/.test(text) || isAbsolute(text) || win32.isAbsolute(text);
  return isUnusable ? null : text;
}

/** Returns a setting's values in a project file, for all targets and configurations. Unusable values are null. */
export function findXcodeBuildSettings(project: string, name: string): readonly (string | null)[] {
  const value = String.raw`"(?:[^"\\]|\\.){0,999}"\s*|[^\s"=;][^\r\n"=;]*`;
  const assignments = project.matchAll(new RegExp(String.raw`\b${name}\s*=\s*(${value})?;`, 'g'));
  return Array.from(assignments, ([, value = '']) => normalizeXcodeBuildSettingValue(value));
}

/** Considers only the first value in each project file because the others belong to other targets or configurations. */
export function findXcodeBuildSetting(projects: readonly string[], name: string): string | null {
  return (
    projects.map((project) => findXcodeBuildSettings(project, name)[0] ?? null).find((value) => value !== null) ?? null
  );
}

/** Returns the ICNS file's name for a value from an Info.plist, which may lack the extension. */
export function normalizeIcnsFileName(value: string): string | null {
  const name = normalizeXcodeBuildSettingValue(value)?.split('/').at(-1);
  if (!name || name === '.') return null;
  return name.toLowerCase().endsWith('.icns') ? name : `${name}.icns`;
}

/** Returns the ICNS files that an Info.plist names for an app's document types. */
export function findDocumentIconFiles(infoPlist: string): readonly string[] {
  const icons = infoPlist.matchAll(/<key>\s*(?:CFBundle|UT)TypeIconFile\s*<\/key>\s*<string>([^<]*)<\/string>/g);
  return Array.from(icons, ([, value = '']) => normalizeIcnsFileName(value) ?? []).flat();
}

export function findBundleIconFile(infoPlist: string): string | null {
  const value = /<key>\s*CFBundleIconFile\s*<\/key>\s*<string>([^<]*)<\/string>/.exec(infoPlist)?.[1];
  return normalizeIcnsFileName(value ?? '');
}
