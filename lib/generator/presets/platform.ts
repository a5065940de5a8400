import type { IconFormat } from '../processing-options';
import type { PlatformPreset } from './types';

/** All that the application knows of a target platform. Whoever has a rule for some platforms reads it here. */
export interface Platform {
  /** What an export writes. Agents get this record, and none of the traits. */
  readonly preset: PlatformPreset;
  /** In English; dictionaries can have another. */
  readonly name: string;
  /** The symbol beside the name, as its set calls it: "lucide:globe". */
  readonly icon: string;
  /**
   * How much of it the user chooses. "free": sizes, scales and formats. "once": the sizes; its file list names each of
   * them already, for one PNG at scale 1. "whole": none of this; its files replace those of a project, which only works
   * when none is missing.
   */
  readonly output: 'free' | 'once' | 'whole';
  /** Whether its icons must not let anything shine through. */
  readonly isOpaque: boolean;

  /** The Android resources that get an adaptive icon beside their launcher icons. */
  readonly adaptiveIcon?: { readonly folder: string; readonly format?: IconFormat };
  /** Folders of Xcode icon sets. Each gets its descriptor, and its icons the look that their devices want. */
  readonly appIconSets?: Readonly<Partial<Record<AppIconSetKind, string>>>;
  /** Further files for phones and tablets from Apple, which refuse an alpha channel. */
  readonly opaqueFiles?: RegExp;
  /** What the Mac's dock shows: every icon, or only those in the ICNS file, which are full-bleed everywhere else. */
  readonly dockIcons?: 'all' | 'in-icns';
  /** How the names of icons begin that browsers cut to a shape of their own. */
  readonly maskablePrefix?: string;
  /** Its tools make the window's icon from the first image of an ICO file, so that one has this size. */
  readonly firstIcoSize?: number;
  /** Its tools read no PNG files with a palette. */
  readonly refusesPalettes?: boolean;
  /** Texts that tie the icons to a project, or tell the user how to. */
  readonly notes?: readonly PlatformNote[];
  /** What only this platform has, drawn by `side-files`. */
  readonly ownFiles?: 'expo' | 'godot' | 'unity';

  readonly project?: PlatformProject;
  /** What the folder of its projects shows, where exports don't adapt to these any further. */
  readonly signs?: readonly ProjectSign[];
  /** What only a library or a plugin shows. It has no icon: the app that tries it lies in a folder of its own. */
  readonly librarySign?: ProjectSign;

  /** What the list of platforms says in place of the number of sizes. */
  readonly contents?: string;
  /** For the choice of sizes: a system's name, and how the paths of its files begin. */
  readonly systems?: Readonly<Record<string, readonly string[]>>;
}

/** "ios" serves phones and tablets, "iphone" only the former. */
export type AppIconSetKind = 'ios' | 'iphone' | 'mac';

export interface PlatformNote {
  readonly name: string;
  readonly lines: readonly string[];
  /** What the text calls the icon. Only those have it that are for the user to complete. */
  readonly iconName?: string;
}

/** The projects of a platform. In them, the host finds the right places for the files of an export. */
export interface PlatformProject {
  /** The top-level folders that the files lie in. What a project has no folder for is left out. */
  readonly folders: readonly string[];
  /** What a project shows, all of it. Xcode projects also tell where their icons lie. */
  readonly signs: readonly ProjectSign[] | 'xcode';
  /** Has the files in a project for several platforms. In one for this platform alone, they lie at its root. */
  readonly partFolder?: string;
  /** Where an export has the manifest of the Android app. The module around it can have any name in a project. */
  readonly androidApp?: string;
}

/** One of the alternatives is enough. */
export interface ProjectSign {
  /** Files, or folders if they end in "/". */
  readonly paths?: readonly string[];
  /** On which the project's `package.json` depends. */
  readonly packages?: readonly string[];
  readonly text?: { readonly file: string; readonly pattern: RegExp };
  /** A module that is an Android app. */
  readonly androidApp?: true;
}
