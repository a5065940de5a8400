// Where the panel of the images used last gets them: `openRecentMaterials` knows two such sources.
export interface RecentMaterialsOwner {
  readonly userId: string | null;
  readonly hasCloudSubscription: boolean;
}

/** The list of one user. It calls `onItems` for each better one. */
export interface RecentSource {
  /** First what is here, then with the cloud's images. */
  load(signal: AbortSignal): Promise<void>;
  /** Takes no time: for what has just changed on this device. */
  loadLocal(signal: AbortSignal): Promise<void>;
  /** Images that were deleted, by their ids here or in the cloud. */
  forget(deletedIds: ReadonlySet<string>): void;
}
