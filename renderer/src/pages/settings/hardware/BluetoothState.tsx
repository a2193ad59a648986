/*
 * Shows whether Bluetooth can be used on this computer and, where it can't, what the user may do
 * instead. The state is read through `useReading`, and the refresh button repeats that reading.
 * While a reading runs, the waiting text replaces the badge and the note is hidden.
 */
import type { BadgeProps } from '@fluentui/react-components';
import { Caption, Row } from '#kit/page/cards';
import { Card } from '../parts/layout';
import { RefreshButton, Status, Waiting } from './parts';
import { useReading } from './useReading';

interface Label {
  text: string;
  color: BadgeProps['color'];
  note?: string;
}

/**
 * The record type demands a label for each of the four states, so the lookup below always finds
 * one.
 */
const BLUETOOTH_LABEL: Record<'on' | 'off' | 'unsupported' | 'unknown', Label> = {
  on: { text: 'Bluetooth is on', color: 'success' },
  off: {
    text: 'Bluetooth is off',
    color: 'danger',
    note: "Bluetooth is turned off on this device. Turn it on from your operating system's Bluetooth settings to pair a Bluetooth receipt printer, then come back here to add it below.",
  },
  unsupported: {
    text: 'No Bluetooth adapter detected',
    color: 'informative',
    note: "This computer doesn't appear to have a Bluetooth adapter. Bluetooth printers aren't available here — use a USB or network printer instead.",
  },
  unknown: { text: 'Bluetooth status unavailable', color: 'informative' },
};

/**
 * Without the host bridge the whole chain yields undefined, and a failed call yields 'unknown';
 * both end up as the "unavailable" label.
 */
const readState = async () => globalThis.api?.bluetooth.getAdapterState().catch(() => 'unknown' as const);

export function BluetoothState() {
  const { value: state = 'unknown', isLoading, refresh } = useReading(readState);
  const { text, color, note } = BLUETOOTH_LABEL[state];
  return (
    <Card title="Bluetooth">
      <Row wrap>
        {isLoading ? <Waiting label="Checking Bluetooth…" /> : <Status text={text} color={color} />}
        <RefreshButton disabled={isLoading} onClick={refresh} />
      </Row>
      {!isLoading && note && <Caption>{note}</Caption>}
    </Card>
  );
}
