// Where the panel of recently used images gets its list. `openRecentMaterials` chooses one of two such sources.
export interface RecentMaterialsOwner {
  readonly userId: string | null;
  readonly hasCloudSubscription: boolean;
}

/** Lists the recent images of one user. Each update goes to the `onItems` callback of `openRecentMaterials`. */
export interface RecentSource {
  /** Lists the images on this device first, then adds those of the cloud. */
  load(signal: AbortSignal): Promise<void>;
  /** Updates the list after a change on this device, without waiting for the cloud. */
  loadLocal(signal: AbortSignal): Promise<void>;
  /** Removes deleted images, given by their local or cloud ids. */
  removeDeleted(deletedIds: ReadonlySet<string>): void;
}
