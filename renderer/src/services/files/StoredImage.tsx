import { useStoredImage } from './storedImages';

/** A stored picture. Nothing shows until it is found. */
export function StoredImage({ src, alt, className }: { src: string; alt: string; className?: string }) {
  const address = useStoredImage(src);
  return address ? <img src={address} alt={alt} className={className} /> : null;
}
