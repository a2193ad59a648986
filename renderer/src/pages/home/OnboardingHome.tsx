/*
 * Leads a new shop through its first steps: a greeting with a start button, the checklist, the
 * progress and some help. Both the start button and the rows of the checklist go through goToStep,
 * which first makes the tour of the target page unseen and then navigates there. Skipping is left
 * to the caller through onDismiss. The steps and their counts come from one hook, and the layout
 * decides where the cards stand and which of them scroll.
 */
import { Button, makeStyles, mergeClasses, useFluent, tokens } from '@fluentui/react-components';
import {
  ArrowLeftRegular,
  ArrowRightRegular,
  DismissRegular,
  QuestionCircleRegular,
  RocketRegular,
  TargetRegular,
} from '@fluentui/react-icons';
import type { Navigate } from '#data/navigation/nav';
import { useOnboardingSteps, type OnboardingStep } from '#data/onboarding/onboarding';
import { getSettings, setSettings } from '#data/settings/settingsStore';
import { useT } from '#data/translations/useT';
import { notify, useResponsiveLayout, Tip } from '#kit';
import { Caption, CardHead, PageTitle, Panel, Row, Stack, Title } from '#kit/page/cards';
import { resetTourProgress, tourKeyFor, useScreenTour } from '#services/tours';
import { MostUsedReportsSection } from './MostUsedReportsSection';
import { PAGE_HEIGHT } from './pageHeight';
import { ProgressRing } from './ProgressRing';
import { QuickActionsCard } from './QuickActionsCard';
import { StepRow } from './StepRow';

/**
 * Classes named after a layout are merged after the general ones and override them: the side
 * column is 260px wide, 300px on a desktop, and as wide as the page on a phone.
 */
const useStyles = makeStyles({
  // The page doesn't scroll. Its columns do, where the window is too short.
  desktop: { height: PAGE_HEIGHT },
  // The cards keep their heights, and fit beside each other on the till's screen.
  unsqueezed: { '& > *': { flexShrink: 0, gap: tokens.spacingHorizontalS, padding: tokens.spacingHorizontalM } },
  welcome: {
    position: 'relative',
    flexFlow: 'row wrap',
    alignItems: 'center',
    flexShrink: 0,
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
  },
  greeting: { flex: '1 1 0', minWidth: '240px' },
  phoneGreeting: { paddingInlineEnd: tokens.spacingHorizontalXXL },
  start: { display: 'flex', flexDirection: 'column', alignItems: 'flex-end', gap: tokens.spacingHorizontalXS },
  phoneStart: { flexBasis: '100%', alignItems: 'stretch' },
  phoneSkip: {
    position: 'absolute',
    top: '8px',
    insetInlineEnd: '8px',
    width: '28px',
    minWidth: '28px',
    height: '28px',
  },
  columns: { display: 'flex', alignItems: 'flex-start', gap: tokens.spacingHorizontalM },
  desktopColumns: { flex: '1 1 0', minHeight: 0, alignItems: 'stretch' },
  phoneColumns: { flexDirection: 'column', alignItems: 'stretch' },
  main: { flex: '1 1 0' },
  side: { flexShrink: 0, width: '260px' },
  desktopSide: { width: '300px', overflowY: 'auto' },
  phoneSide: { width: 'auto' },
  checklist: { gap: tokens.spacingHorizontalXS },
  desktopChecklist: { minHeight: '200px' },
  steps: { margin: 0, padding: 0, overflowY: 'auto', listStyleType: 'none' },
  guide: { alignSelf: 'flex-start' },
});

interface OnboardingHomeProps {
  onNavigate: Navigate;
  onDismiss: () => void;
}

/** The first steps of a new shop, each with the way to the page where it is done. */
export function OnboardingHome({ onNavigate, onDismiss }: OnboardingHomeProps) {
  const styles = useStyles();
  const t = useT();
  const { dir } = useFluent();
  const { layout } = useResponsiveLayout();
  const { steps, completedCount, totalCount, percent } = useOnboardingSteps();
  // There is no tour of this name, so none starts over the checklist.
  useScreenTour('onboarding');

  // A tablet is neither of the two, so it gets the general classes without additions: two columns,
  // and a page that isn't fixed to the window's height.
  const isPhone = layout === 'phone';
  const isDesktop = layout === 'desktop';
  // The first step not done, in list order, even if later ones are. With done, open, done, open,
  // the rows below become done, active, done and pending. It is undefined once all are done.
  const next = steps.find(({ done }) => !done);
  const goToStep = (step: OnboardingStep): void => {
    // The tour is reset before navigating, so that the page already finds it unseen when it opens.
    replayTour(step.navKey);
    onNavigate(step.navKey, step.navLabel);
  };
  const goFirstIncomplete = (): void => {
    // When everything is done, the button leads to the first step again. With an empty list there
    // is no step at all, and the click does nothing.
    const step = next ?? steps[0];
    if (step) goToStep(step);
  };
  // Made once and placed in one of two spots: under the checklist on a phone, where the side
  // column comes last, and in the side column otherwise.
  const quickActions = <QuickActionsCard onNavigate={onNavigate} />;

  return (
    <Stack className={isDesktop ? styles.desktop : undefined}>
      <Panel className={styles.welcome}>
        <div className={mergeClasses(styles.greeting, isPhone && styles.phoneGreeting)}>
          <PageTitle>
            {t('Welcome to TAVO!')}{' '}
            <span role="img" aria-label="waving hand">
              👋
            </span>
          </PageTitle>
          <Caption>Let's set up your business in a few simple steps and get you ready to grow.</Caption>
        </div>
        <div className={mergeClasses(styles.start, isPhone && styles.phoneStart)}>
          <SkipButton className={isPhone ? styles.phoneSkip : undefined} isPhone={isPhone} onClick={onDismiss} />
          <Button
            appearance="primary"
            icon={dir === 'rtl' ? <ArrowLeftRegular /> : <ArrowRightRegular />}
            iconPosition="after"
            onClick={goFirstIncomplete}
          >
            {t("Let's Get Started")}
          </Button>
        </div>
      </Panel>

      <div className={mergeClasses(styles.columns, isDesktop && styles.desktopColumns, isPhone && styles.phoneColumns)}>
        <Stack className={styles.main}>
          <Panel className={mergeClasses(styles.checklist, isDesktop && styles.desktopChecklist)}>
            <CardHead
              icon={<TargetRegular />}
              color="brand"
              title={t('Complete Your Onboarding')}
              text="Finish these steps to unlock the full power of TAVO."
            />
            <ol className={styles.steps}>
              {steps.map((step, index) => (
                <StepRow
                  key={step.key}
                  step={step}
                  index={index}
                  state={step.done ? 'done' : step === next ? 'active' : 'pending'}
                  isLast={index === totalCount - 1}
                  onOpen={() => goToStep(step)}
                />
              ))}
            </ol>
          </Panel>
          {isPhone && quickActions}
          <MostUsedReportsSection onNavigate={onNavigate} />
        </Stack>

        <Stack
          className={mergeClasses(
            styles.side,
            styles.unsqueezed,
            isDesktop && styles.desktopSide,
            isPhone && styles.phoneSide,
          )}
        >
          <Panel>
            <Row>
              <ProgressRing percent={percent} />
              <div>
                <Title>{t('Setup Progress')}</Title>
                <div>
                  {completedCount} of {totalCount} steps completed
                </div>
                <Caption>{completedCount === 0 ? "Let's get started!" : "You're on your way!"}</Caption>
              </div>
            </Row>
          </Panel>
          <Panel>
            <CardHead
              icon={<RocketRegular />}
              color="purple"
              title="Why complete onboarding?"
              text="Complete all steps to unlock powerful features and streamline your business operations."
            />
          </Panel>
          {!isPhone && quickActions}
          <Panel>
            <CardHead
              icon={<QuestionCircleRegular />}
              color="blue"
              title="Need Help Getting Started?"
              text="Replay the guided tour from the Guide menu in the top bar anytime."
            />
            <Button appearance="outline" className={styles.guide} onClick={pointToGuide}>
              View Guide
            </Button>
          </Panel>
        </Stack>
      </div>
    </Stack>
  );
}

/**
 * The class and the click handler travel in rest to whichever button is drawn, so both variants
 * dismiss the checklist alike.
 */
function SkipButton({ isPhone, ...rest }: { isPhone: boolean; className: string | undefined; onClick: () => void }) {
  const t = useT();
  // On a phone the button is a bare cross in the corner of the welcome card. It has no text, so
  // the aria-label has to give it a name.
  if (isPhone)
    return (
      <Button
        {...rest}
        appearance="subtle"
        size="small"
        icon={<DismissRegular />}
        aria-label="Skip onboarding for now"
      />
    );
  // Here the visible text names the button, so the tip is tied to it as a description and doesn't
  // replace that name.
  return (
    <Tip content="You can resume onboarding anytime from the dashboard." relationship="description">
      <Button {...rest} appearance="subtle" size="small" icon={<DismissRegular />} iconPosition="after">
        {t('Skip for now')}
      </Button>
    </Tip>
  );
}

/** Has the tour of a page begin again, from its first step, when the page opens. */
function replayTour(navKey: string): void {
  // Tours are stored under keys of their own, so the page's navigation key has to be translated
  // first.
  const tourKey = tourKeyFor(navKey);
  // Copies all entries but this one, and leaves the stored object untouched. If seen holds entries
  // for tours A and B and the page's tour is A, the copy holds just B. A tour that was never seen
  // changes nothing here.
  const { [tourKey]: _forgotten, ...seen } = getSettings().tour.seen;
  // auto is set to true whatever it was before, so a user who had it off gets it switched on by
  // opening a step.
  setSettings({ tour: { seen, auto: true } });
  // Being unseen isn't enough for a fresh start: the progress is kept apart from the seen entries,
  // and has to be reset as well for the tour to begin at its first step.
  resetTourProgress(tourKey);
}

/**
 * Only tells the user where to look, and neither opens the menu nor starts a tour. It needs
 * nothing from the component, so it stands outside and stays the same function between renders.
 */
const pointToGuide = (): void =>
  notify({
    title: 'Open the Guide menu',
    body: 'Look for the "Guide" icon in the top bar to relaunch the walkthrough for any screen.',
  });
