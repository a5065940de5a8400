import type { IconFormat } from '../processing-options';
import type { PlatformPreset } from './types';

/** A target platform with all its traits. Rules that only apply to some platforms read them here. */
export interface Platform {
  /** The files that an export writes. Agents get only this record, not the traits. */
  readonly preset: PlatformPreset;
  /** In English. Dictionaries can contain a translation. */
  readonly name: string;
  /** The icon beside the name, with its icon set: "lucide:globe". */
  readonly icon: string;
  /**
   * What the user can choose. "free": sizes, scales and formats. "once": only the sizes, because the preset has each
   * file once, as PNG at scale 1. "whole": nothing, because the files replace those of a project and none may be
   * missing.
   */
  readonly output: 'free' | 'once' | 'whole';
  /** Whether the icons must be opaque everywhere. */
  readonly isOpaque: boolean;

  /** The Android resource folder that gets an adaptive icon beside the launcher icons. */
  readonly adaptiveIcon?: { readonly folder: string; readonly format?: IconFormat };
  /** Folders of Xcode icon sets. Each gets a descriptor, and icons that suit its devices. */
  readonly appIconSets?: Readonly<Partial<Record<AppIconSetKind, string>>>;
  /** Further icons for iPhone and iPad, which must not have an alpha channel. */
  readonly opaqueFiles?: RegExp;
  /** The icons that the macOS dock shows: all, or only those in the ICNS file, while the others are full-bleed. */
  readonly dockIcons?: 'all' | 'in-icns';
  /** The name prefix of icons that browsers clip to a shape of their own. */
  readonly maskablePrefix?: string;
  /** The size of the first image in ICO files, from which the platform's tools make the window icon. */
  readonly firstIcoSize?: number;
  /** Set when the platform's tools can't read PNG files with a palette. */
  readonly refusesPalettes?: boolean;
  /** Text files that connect the icons with a project, or tell the user how to do so. */
  readonly notes?: readonly PlatformNote[];
  /** Set for platforms with special files, which `side-files` creates. */
  readonly specialFiles?: 'expo' | 'godot' | 'unity';

  readonly project?: PlatformProject;
  /** The markers of projects that use the icons, but to which exports aren't adapted. */
  readonly markers?: readonly ProjectMarker[];
  /** The marker of a library or plugin. These have no icon: the app that demonstrates them has a folder of its own. */
  readonly libraryMarker?: ProjectMarker;

  /** Shown in the list of platforms instead of the number of sizes. */
  readonly contents?: string;
  /** Groups in the size selector: the name of a system → the prefixes of its files' paths. */
  readonly systems?: Readonly<Record<string, readonly string[]>>;
}

/** "ios" is for iPhone and iPad, "iphone" only for the iPhone. */
export type AppIconSetKind = 'ios' | 'iphone' | 'mac';

export interface PlatformNote {
  readonly name: string;
  readonly lines: readonly string[];
  /** The icon's name in the text. Set only for texts that the user has to complete. */
  readonly iconName?: string;
}

/** The projects of a platform, in which the host finds the right places for exported files. */
export interface PlatformProject {
  /** The top-level folders of the exported files. Files are left out if the project doesn't have their folder. */
  readonly folders: readonly string[];
  /** The markers of a project, all of which must be present. Xcode projects also specify where their icons are. */
  readonly markers: readonly ProjectMarker[] | 'xcode';
  /** This platform's folder in projects for several platforms. Projects for it alone have its contents at the root. */
  readonly partFolder?: string;
  /** The folder of the Android manifest in an export. In a project, the module around it can have any name. */
  readonly androidApp?: string;
}

/** Files or dependencies that identify a project. Any one of them is enough. */
export interface ProjectMarker {
  /** Existing files, or folders if the path ends in "/". */
  readonly paths?: readonly string[];
  /** Dependencies in the project's `package.json`. */
  readonly packages?: readonly string[];
  readonly text?: { readonly file: string; readonly pattern: RegExp };
  /** Set when an Android app among the project's modules is enough. */
  readonly androidApp?: true;
}
