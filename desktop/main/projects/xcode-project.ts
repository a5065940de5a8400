import { isAbsolute, win32 } from 'node:path';

export const isXcodeEntry = (name: string): boolean => name.endsWith('.xcodeproj') || name.endsWith('.xcworkspace');

/** A value that we can use as a path or a name; null when Xcode would have to work it out, or when it leads away. */
export function normalizeXcodeBuildSettingValue(value: string): string | null {
  const text = value.trim().replace(/^"(.*)"$/s, '$1');
  const isUnusable = text === '' || /\$\(|\.\.|\\/.test(text) || isAbsolute(text) || win32.isAbsolute(text);
  return isUnusable ? null : text;
}

/** What is assigned in a project file, for all targets and configurations. Null where we can't use it. */
export function findXcodeBuildSettings(project: string, name: string): readonly (string | null)[] {
  const value = String.raw`"(?:[^"\\]|\\.){0,999}"\s*|[^\s"=;][^\r\n"=;]*`;
  const assignments = project.matchAll(new RegExp(String.raw`\b${name}\s*=\s*(${value})?;`, 'g'));
  return Array.from(assignments, ([, value = '']) => normalizeXcodeBuildSettingValue(value));
}

/** Looks at the first assignment in each project file: the others belong to further targets or configurations. */
export function findXcodeBuildSetting(projects: readonly string[], name: string): string | null {
  return (
    projects.map((project) => findXcodeBuildSettings(project, name)[0] ?? null).find((value) => value !== null) ?? null
  );
}

/** The ICNS file that an Info.plist names, with or without its ending. */
export function normalizeIcnsFileName(value: string): string | null {
  const name = normalizeXcodeBuildSettingValue(value)?.split('/').at(-1);
  if (!name || name === '.') return null;
  return name.toLowerCase().endsWith('.icns') ? name : `${name}.icns`;
}

/** The ICNS files that an Info.plist has for the documents of an app. */
export function findDocumentIconFiles(infoPlist: string): readonly string[] {
  const icons = infoPlist.matchAll(/<key>\s*(?:CFBundle|UT)TypeIconFile\s*<\/key>\s*<string>([^<]*)<\/string>/g);
  return Array.from(icons, ([, value = '']) => normalizeIcnsFileName(value) ?? []).flat();
}

export function findBundleIconFile(infoPlist: string): string | null {
  const value = /<key>\s*CFBundleIconFile\s*<\/key>\s*<string>([^<]*)<\/string>/.exec(infoPlist)?.[1];
  return normalizeIcnsFileName(value ?? '');
}
