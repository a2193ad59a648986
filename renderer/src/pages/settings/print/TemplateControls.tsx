/*
 * Shows the settings of the regular and the thermal template on two tabs. The chosen tab is part
 * of the print settings in the store, so the preview follows it, while the choice between layout
 * and colours is local. When the settings search points at a row, the label it carries is used to
 * bring up the tab that has this row. `Regular` and `Thermal` then draw their own themes, paper
 * and printer settings.
 */
import { useContext, useEffect, useState } from 'react';
import { Divider, Link, Tab, makeStyles, tokens } from '@fluentui/react-components';
import { setDefaultTemplate, setPrint, setVal, useSettings } from '#data/settings/settingsStore';
import { setNavIntent } from '#data/navigation/intent';
import { CheckRow, NumberStepper, Dropdown, SETTING_ROW, SegmentedControl, TabList } from '#kit';
import { Stack } from '#kit/page/cards';
import type { TemplateMode } from '#shared/settings/settings';
import { Card, Line } from '../parts/layout';
import { Checks } from '../parts/switches';
import { PointedAt } from '../usePointedRow';
import {
  PRINTER_SCALES,
  PRINTING_TYPES,
  REGULAR_THEMES,
  REG_PAGE_SIZES,
  THERMAL_PAGE_SIZES,
  THERMAL_THEMES,
} from './options';
import { ChoiceRow } from './rows';
import { InvoiceSketch, ReceiptSketch } from './sketches';
import { REGULAR_PAPER, THERMAL_PAPER } from './switches';
import { ColourSwatches, ThemeCarousel } from './themePickers';

/**
 * The modes double as the tab values stored in `print.tab`, so they have to match `TemplateMode`.
 */
const TEMPLATES = [
  { mode: 'regular', label: 'Regular Printer' },
  { mode: 'thermal', label: 'Thermal Printer' },
] as const;

/**
 * Compared with the label of a search request to bring up the colours, and listed in `ONLY_ON` to
 * bring up the regular tab. Both uses have to stay the same text.
 */
const COLOURS = 'Theme Colour';
/**
 * Each text is both the label of the row and the name in `ONLY_ON`, so rewording it here keeps the
 * two in step.
 */
const MAKE_DEFAULT = { regular: 'Make Regular Printer Default', thermal: 'Make Thermal Printer Default' };
const DEFAULT_TIP =
  'Sales, purchases and other documents print with this template by default. The checkout prints on the receipt printer if there is one.';

/** The settings that only one of the tabs has, by the names under which the search finds them. */
const ONLY_ON: Record<TemplateMode, readonly string[]> = {
  regular: ['Regular Printer', COLOURS, MAKE_DEFAULT.regular, ...REGULAR_PAPER.map(({ label }) => label)],
  thermal: [
    'Thermal Printer',
    MAKE_DEFAULT.thermal,
    'Printing Type',
    'Printer Scale',
    'Extra lines at the end',
    'Number of copies',
    ...THERMAL_PAPER.map(({ label }) => label),
  ],
};

/**
 * The dropdown works with strings, while the setting is a number. A scale of 80 would be shown as
 * "80%", and `parseInt` turns that back into 80 by stopping at the percent sign.
 */
const SCALES = PRINTER_SCALES.map((scale) => `${scale}%`);

/**
 * Splits the page size buttons into two equal columns. The styles reach the group inside
 * `SegmentedControl` by its role, so they depend on that role being there.
 */
const useStyles = makeStyles({
  rolls: { '& [role=group]': { display: 'grid', gridTemplateColumns: '1fr 1fr' } },
});

/** The settings that differ between the two templates: themes, paper and printer. */
export function TemplateControls() {
  const { tab } = useSettings().print;
  const [layoutSub, setLayoutSub] = useState<'layout' | 'colors'>('layout');
  // The thermal template has no colours, so it shows the layout whatever was chosen. `layoutSub`
  // itself is left alone, and going back to the regular tab shows the colours again if they were
  // open.
  const shownSub = tab === 'regular' ? layoutSub : 'layout';

  const request = useContext(PointedAt);
  // Remembers which request was last acted on. Without it, a request that is still in the context
  // would reopen the colours each time the user switched to the layout.
  const [followed, setFollowed] = useState<typeof request>();
  // Setting state during rendering makes React render again at once, before the swatches' row is
  // missed on screen. `setFollowed` makes the condition false on that second pass, which prevents
  // an endless loop.
  if (request !== followed) {
    setFollowed(request);
    if (request?.label === COLOURS) setLayoutSub('colors');
  }
  // The tab belongs to the store, which must not be changed during rendering, so this half of the
  // request waits for an effect. It runs only for a new request, so the user can change tabs
  // freely afterwards.
  useEffect(() => {
    // "Theme Colour" is listed under regular, so that tab opens. A label in neither list gives no
    // `home`, and the current tab stays.
    const home = request && TEMPLATES.find(({ mode }) => ONLY_ON[mode].includes(request.label));
    if (home) setPrint({ tab: home.mode });
  }, [request]);

  // The colours tab is offered only for the regular template, which matches how `shownSub` falls
  // back to the layout.
  return (
    <Card>
      <Stack>
        <TabList selectedValue={tab} reserveSelectedTabSpace={false} aria-label="Template">
          {TEMPLATES.map(({ mode, label }) => (
            <Tab {...SETTING_ROW} key={mode} value={mode} onClick={() => setPrint({ tab: mode })}>
              {label}
            </Tab>
          ))}
        </TabList>
        <TabList selectedValue={shownSub} appearance="subtle-circular" aria-label="Look">
          <Tab value="layout" onClick={() => setLayoutSub('layout')}>
            CHANGE LAYOUT
          </Tab>
          {tab === 'regular' && (
            <Tab value="colors" onClick={() => setLayoutSub('colors')}>
              CHANGE COLORS
            </Tab>
          )}
        </TabList>
        {tab === 'regular' ? <Regular showsColours={shownSub === 'colors'} /> : <Thermal />}
      </Stack>
    </Card>
  );
}

/**
 * The swatches take the place of the theme carousel only; the default switch, printer link and
 * paper rows stay below either one. The sketches are drawn in the chosen colour, so a change made
 * among the swatches shows in the carousel too.
 */
function Regular({ showsColours }: { showsColours: boolean }) {
  const { print, checks } = useSettings();
  return (
    <div>
      {showsColours ? (
        <ColourSwatches />
      ) : (
        <ThemeCarousel
          themes={REGULAR_THEMES}
          chosen={print.regTheme}
          sketch={(theme) => <InvoiceSketch theme={theme} colour={print.color} />}
          onChoose={(regTheme) => setPrint({ regTheme })}
        />
      )}
      <DefaultSwitch mode="regular" checked={checks.pr_regDefault} />
      <PrinterLink mode="regular" />
      <Checks rows={REGULAR_PAPER} />
      <ChoiceRow label="Page Size" info="Paper size used when printing to a regular (A4/A5) printer">
        <SegmentedControl
          label="Page Size"
          options={REG_PAGE_SIZES}
          value={print.regPageSize}
          onChange={(regPageSize) => setPrint({ regPageSize })}
        />
      </ChoiceRow>
    </div>
  );
}

/**
 * The values come from three groups of the settings and are written back by different calls:
 * `setPrint` for theme, roll width and scale, `setVal` for printing type, extra lines and copies,
 * and `Checks` for the switches. The copies start at 1, so a receipt cannot be set to print zero
 * times here.
 */
function Thermal() {
  const styles = useStyles();
  const { print, checks, vals } = useSettings();
  return (
    <div>
      <ThemeCarousel
        themes={THERMAL_THEMES}
        chosen={print.thermalTheme}
        sketch={(theme) => <ReceiptSketch theme={theme} />}
        onChoose={(thermalTheme) => setPrint({ thermalTheme })}
      />
      <DefaultSwitch mode="thermal" checked={checks.pr_thermalDefault} />
      <PrinterLink mode="thermal" />
      <ChoiceRow label="Page Size" info="Width of the thermal paper roll">
        <div className={styles.rolls}>
          <SegmentedControl
            label="Page Size"
            options={THERMAL_PAGE_SIZES}
            value={print.pageSize}
            onChange={(pageSize) => setPrint({ pageSize })}
          />
        </div>
      </ChoiceRow>
      <Divider style={{ paddingBlock: tokens.spacingVerticalSNudge }} />
      <ChoiceRow label="Printing Type" info="Text vs. label vs. local-language rendering on the thermal printer">
        <Dropdown
          aria-label="Printing Type"
          size="small"
          options={PRINTING_TYPES}
          value={vals.printingType}
          onChange={(type) => setVal('printingType', type)}
        />
      </ChoiceRow>
      <ChoiceRow
        label="Printer Scale"
        info="If receipts print oversized, cut off, or shrunk on this printer's driver, lower the scale until it matches the preview"
      >
        <Dropdown
          aria-label="Printer Scale"
          size="small"
          options={SCALES}
          value={`${print.printerScale}%`}
          onChange={(scale) => setPrint({ printerScale: Number.parseInt(scale, 10) })}
        />
      </ChoiceRow>
      <Checks rows={THERMAL_PAPER} />
      <ChoiceRow
        label="Extra lines at the end"
        info="Blank lines printed after the receipt, useful for tear-off clearance"
      >
        <NumberStepper
          label="Extra lines at the end"
          value={vals.extraLines}
          onChange={(lines) => setVal('extraLines', lines)}
        />
      </ChoiceRow>
      <ChoiceRow label="Number of copies" info="How many copies to print per transaction">
        <NumberStepper
          label="Number of copies"
          min={1}
          value={vals.copies}
          onChange={(copies) => setVal('copies', copies)}
        />
      </ChoiceRow>
    </div>
  );
}

/** One template is always the default, so this goes off only when the other one is turned on. */
function DefaultSwitch({ mode, checked }: { mode: TemplateMode; checked: boolean }) {
  // The handler ignores the new state of the box and just names this template as the default.
  // Clicking the box that is already on therefore asks for the same default again and does not
  // turn it off.
  return (
    <CheckRow
      label={MAKE_DEFAULT[mode]}
      info={DEFAULT_TIP}
      checked={checked}
      onChange={() => setDefaultTemplate(mode)}
    />
  );
}

/**
 * The printer itself is chosen in the hardware category, so the link leaves this page. The intent
 * names the category and the row to point at, and that label has to match the row's name there.
 * Both templates lead to the same row; only the link text differs.
 */
const PrinterLink = ({ mode }: { mode: TemplateMode }) => (
  <Line>
    <Link onClick={() => setNavIntent({ type: 'setting', category: 'hardware', label: 'Printer Quick Setup' })}>
      Set default {mode} printer
    </Link>
  </Line>
);
