/**
 * How records and settings name a picture: a file in the folder of stored pictures (an item's with "/products/" before
 * its name), a path under "/uploads/" for one that the cloud holds, or a whole address that can be shown as it is.
 */
export type StoredImageRef = string;
