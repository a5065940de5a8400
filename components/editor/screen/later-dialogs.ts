/**
 * Dialogs that the editor will open and that are still to be made. While one is null, menus and toolbars leave out what
 * would lead to it. Whoever makes one exports it here, loaded on demand: the screen has all its wires ready.
 */
import type { ComponentType } from 'react';
import type { MaterialDialogOpeners } from '@/components/materials';
import type { CloudMaterialKind } from '@/desktop/shared/materials';
import type { ProcessingOptions } from '@/lib/generator/processing-options';
import type { ImageSourceType, ReferenceSelectCallback } from '@/stores/ui';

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
  readonly openTopupOnOpen: boolean;
  readonly onTopupAutoOpenHandled: () => void;
}

export interface MaterialsLibraryProps extends DialogState, MaterialDialogOpeners {
  readonly onSelectImage: (url: string, id: string, kind: CloudMaterialKind, displayName?: string | null) => void;
  readonly onSelectMultiple?: ReferenceSelectCallback;
  readonly multiSelectEnabled: boolean;
  readonly initialSelectedUrls: readonly string[];
  readonly canSyncToCloud: boolean;
  readonly hasCloudSubscription: boolean;
  readonly userId: string | null;
}

export interface AIEditDialogProps extends DialogState {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly editSetId: string | null;
  readonly sourceImageDisplayName: string | null;
  readonly onIterationSelect: (url: string, id: string) => void;
  readonly onOpenCreditsDialog: () => void;
  readonly isEmailVerified: boolean;
}

export interface BasicEditDialogProps extends DialogState {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly userId: string | null;
  readonly canSyncToCloud: boolean;
  readonly onSaveComplete: (url: string, id: string) => void;
}

export interface VectorizeDialogProps extends DialogState {
  readonly sourceImageUrl: string;
  readonly processingOptions: ProcessingOptions;
  readonly displayName: string | null;
  readonly onOpenCreditsDialog: () => void;
}

export interface SegmentDialogProps extends DialogState {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string | null;
  readonly sourceImageR2Key: string | null;
  readonly sourceType: ImageSourceType;
  readonly existingSetId: string | null;
  readonly onOpenCreditsDialog: () => void;
  readonly onSaveComplete: (url: string, id: string, displayName?: string | null) => void;
}

export interface UpscaleDialogProps extends DialogState {
  readonly sourceImageUrl: string;
  readonly sourceImageId: string;
  readonly sourceType: ImageSourceType;
  readonly displayName: string | null;
  readonly onOpenCreditsDialog: () => void;
  readonly onUpscaleComplete: (url: string, id: string) => void;
}

type Later<Props> = ComponentType<Props> | null;

export const UserSettingsDialog: Later<UserSettingsDialogProps> = null;
export const CreditsDialog: Later<CreditsDialogProps> = null;
export const InvitationDialog: Later<DialogState> = null;
export const MaterialsLibrary: Later<MaterialsLibraryProps> = null;
export const AIEditDialog: Later<AIEditDialogProps> = null;
export const BasicEditDialog: Later<BasicEditDialogProps> = null;
export const VectorizeDialog: Later<VectorizeDialogProps> = null;
export const SegmentDialog: Later<SegmentDialogProps> = null;
export const UpscaleDialog: Later<UpscaleDialogProps> = null;
