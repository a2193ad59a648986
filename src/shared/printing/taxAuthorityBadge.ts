import { lookUp } from '#basics/lookUp';
import type { TaxAuthority } from '../settings/settings';
import { html, type Html } from './html';

/** The authorities' logos as data URLs. An authority without one gets a tile with its name. */
const TAX_AUTHORITY_LOGOS: Partial<Record<TaxAuthority, string>> = {};

const TAX_AUTHORITY_COLORS: Record<TaxAuthority, string> = { FBR: '#0b5aa5', PRA: '#1565c0', SRB: '#1b6f4c' };

/** The badge of a tax authority. `mono` is for printers that have no colours. */
export function TaxAuthorityBadge(type: string, size = 36, mono = false): Html | false {
  if (type === '') return false;
  const box = `width:${size}px;height:${size}px;flex:none`;
  const logo = lookUp(TAX_AUTHORITY_LOGOS, type);
  if (logo) return html`<img src="${logo}" alt="${type} logo" style="${box};object-fit:contain">`;
  const look = `background:${mono ? '#000' : (lookUp(TAX_AUTHORITY_COLORS, type) ?? '#333')};font-size:${Math.round(size * 0.3)}px`;
  return html`<div class="badge" style="${box};${look}">${type}</div>`;
}

export const BADGE_STYLE = html`.badge {
  display: flex; align-items: center; justify-content: center; border-radius: 8px;
  color: #fff; font-weight: 800; font-family: system-ui, sans-serif; letter-spacing: 0.02em;
}`;
