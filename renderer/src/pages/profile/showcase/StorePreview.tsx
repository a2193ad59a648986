import { useEffect, useState } from 'react';
import { Button, Spinner, Text, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import { ArrowClockwiseRegular, GlobeRegular, OpenRegular, WarningRegular } from '@fluentui/react-icons';
import { isDesktopBuild } from '#device/build';
import { EmptyState, IconButton, LINE } from '#kit';
import { Panel, Row } from '#kit/page/cards';
import { openLink } from './openLink';

/**
 * The site keeps its own origin, which differs from that of the screens, so it can reach neither their storage nor the
 * bridge. It isn't allowed to navigate the window.
 */
const SANDBOX = 'allow-scripts allow-same-origin allow-forms allow-popups';

const useStyles = makeStyles({
  card: { flexGrow: 1, gap: 0, minHeight: '420px', padding: 0, overflow: 'hidden' },
  toolbar: {
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderBottom: LINE,
    color: tokens.colorNeutralForeground3,
    '& > *': { flexShrink: 0 },
  },
  address: { flexGrow: 1, width: 0 },
  centre: { display: 'grid', flexGrow: 1, placeContent: 'center' },
  // A site without a background of its own expects white.
  frame: { flexGrow: 1, width: '100%', border: 'none', backgroundColor: 'white', colorScheme: 'light' },
  tall: { height: '2200px' },
});

/** An outside page inside the screen. An empty address is one that the deployment has not set. */
export function StorePreview({ url }: { url: string }) {
  const styles = useStyles();
  const [reloads, setReloads] = useState(0);
  if (!url) {
    return (
      <Panel aria-label="Preview">
        <EmptyState
          icon={<GlobeRegular />}
          text="No example to show"
          hint="The example page isn't set up in this copy of TAVO."
        />
      </Panel>
    );
  }
  return (
    <Panel aria-label="Preview" className={styles.card}>
      <Row className={styles.toolbar}>
        <GlobeRegular fontSize={18} />
        <Text size={200} truncate block wrap={false} dir="ltr" className={styles.address}>
          {url}
        </Text>
        <IconButton
          label="Reload"
          size="small"
          icon={<ArrowClockwiseRegular />}
          onClick={() => setReloads(reloads + 1)}
        />
        <Button size="small" icon={<OpenRegular />} onClick={() => openLink(url)}>
          Open in Browser
        </Button>
      </Row>
      <Site key={`${reloads} ${url}`} url={url} />
    </Panel>
  );
}

function Site({ url }: { url: string }) {
  const styles = useStyles();
  const fillsCard = isDesktopBuild();
  // Only the host can check whether the site can be reached. Without a host the frame shows whatever loads.
  const [status, setStatus] = useState<'checking' | 'shown' | 'error'>(fillsCard ? 'checking' : 'shown');
  useEffect(() => {
    globalThis.api?.sitePreviews.canShow(url, navigator.userAgent).then(
      (canShow) => setStatus(canShow ? 'shown' : 'error'),
      () => setStatus('error'),
    );
  }, [url]);

  if (status === 'checking') {
    return (
      <div className={styles.centre}>
        <Spinner size="small" label="Loading preview…" />
      </div>
    );
  }
  if (status === 'error') {
    return (
      <div className={styles.centre}>
        <EmptyState
          icon={<WarningRegular />}
          text="This site can't be embedded"
          hint="Some stores block being shown inside another app. Open it in your browser instead."
        >
          <Button appearance="primary" icon={<OpenRegular />} onClick={() => openLink(url)}>
            Open in Browser
          </Button>
        </EmptyState>
      </div>
    );
  }
  return (
    <iframe
      title="Store preview"
      src={url}
      sandbox={SANDBOX}
      // On a phone the frame itself doesn't scroll, so that a swipe over it scrolls the screen.
      scrolling={fillsCard ? undefined : 'no'}
      className={mergeClasses(styles.frame, !fillsCard && styles.tall)}
    />
  );
}
