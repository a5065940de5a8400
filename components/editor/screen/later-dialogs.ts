/**
 * Dialogs that the editor will open and that are still to be made. While one is null, menus and toolbars leave out what
 * would lead to it. Whoever makes one exports it here, loaded on demand: the screen has all its wires ready. Dialogs that
 * edit an image have a table of their own, `components/ai/tools/image-tools.ts`.
 */
import type { ComponentType } from 'react';
import { CreditsDialog as Credits, InvitationDialog as InvitationCodes } from '@/components/account';
import type { ImageToolMenuItemsProps } from '@/components/ai';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import type { ReferenceSelectCallback } from '@/stores/ui';

interface DialogState {
  readonly open: boolean;
  readonly onOpenChange: (open: boolean) => void;
}

export interface UserSettingsDialogProps extends DialogState {
  readonly currentName: string;
  /** Rejects with what the user is told. */
  readonly onUpdateName: (name: string) => Promise<void>;
  readonly onRestartTutorial?: () => void;
}

export interface CreditsDialogProps extends DialogState {
  readonly openTopupOnOpen?: boolean;
  readonly onTopupAutoOpenHandled?: () => void;
}

export interface MaterialsLibraryProps extends DialogState {
  /** For the context menu of an image. */
  readonly ImageToolMenuItems: ComponentType<ImageToolMenuItemsProps>;
  readonly onSelectImage: (url: string, id: string, kind: CloudMaterialKind, displayName?: string | null) => void;
  readonly onSelectMultiple?: ReferenceSelectCallback;
  readonly multiSelectEnabled: boolean;
  readonly initialSelectedUrls: readonly string[];
  readonly canSyncToCloud: boolean;
  readonly hasCloudSubscription: boolean;
  readonly userId: string | null;
}

type Later<Props> = ComponentType<Props> | null;

export const UserSettingsDialog: Later<UserSettingsDialogProps> = null;
export const CreditsDialog: Later<CreditsDialogProps> = Credits;
export const InvitationDialog: Later<DialogState> = InvitationCodes;
export const MaterialsLibrary: Later<MaterialsLibraryProps> = null;
