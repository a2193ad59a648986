/*
 * Shows the signed-in user's header, cards of details and a grid of permissions, all read from the
 * session. ProfilePage takes the user once and passes it down: Header works out the name, picture
 * and status, while detailCardsOf decides which cards and rows there are. This page only adds an
 * icon to each of those rows by its field name.
 */
import type { ReactElement } from 'react';
import { Badge, Divider, Text, makeStyles, mergeClasses, tokens } from '@fluentui/react-components';
import {
  BoxRegular,
  BuildingRegular,
  CalendarRegular,
  CallRegular,
  ClockRegular,
  ContactCardRegular,
  MailRegular,
  PeopleRegular,
  PersonInfoRegular,
  PersonRegular,
  ReceiptRegular,
} from '@fluentui/react-icons';
import { PersonAvatar, useResponsiveLayout } from '#kit';
import { API_BASE_URL, useAuth, type SessionUser } from '#services/account';
import { Caption, Columns, PageTitle, Panel, Row, Stack, Title } from '#kit/page/cards';
import {
  PERMISSION_FLAGS,
  detailCardsOf,
  fullName,
  isTruthyFlag,
  resolveAvatarUrl,
  type DetailField,
} from './userDetails';

/**
 * Being a full Record, this makes a detail field without an icon a type error instead of a gap on
 * the page.
 */
const ICONS: Record<DetailField, ReactElement> = {
  username: <PersonRegular />,
  email: <MailRegular />,
  phone: <CallRegular />,
  gender: <PersonInfoRegular />,
  company: <BuildingRegular />,
  group_id: <PeopleRegular />,
  id: <ContactCardRegular />,
  warehouse_id: <BoxRegular />,
  biller_id: <ReceiptRegular />,
  created_on: <CalendarRegular />,
  last_login: <ClockRegular />,
};

/**
 * A permission's dot is neutral by default, and "set" only overrides its background. It must
 * therefore come after "dot" in mergeClasses, where the later class wins.
 */
const useStyles = makeStyles({
  header: { flexDirection: 'row', alignItems: 'center', gap: tokens.spacingHorizontalXL },
  centred: { flexDirection: 'column', alignItems: 'center', textAlign: 'center' },
  who: { gap: tokens.spacingHorizontalSNudge },
  centredLine: { justifyContent: 'center' },
  details: { gap: tokens.spacingHorizontalS },
  divider: { flexGrow: 0 },
  icon: { display: 'flex', fontSize: tokens.fontSizeBase500, color: tokens.colorBrandForeground1 },
  flags: { gap: tokens.spacingHorizontalS },
  flag: {
    gap: tokens.spacingHorizontalS,
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: tokens.colorNeutralBackground3,
  },
  dot: {
    flexShrink: 0,
    width: '10px',
    height: '10px',
    borderRadius: '50%',
    backgroundColor: tokens.colorNeutralStroke1,
  },
  set: { backgroundColor: tokens.colorStatusSuccessForeground1 },
});

/** The signed-in user as the account's service describes them. Nothing is changed here. */
export function ProfilePage() {
  const styles = useStyles();
  // With no user in the session an empty object stands in, so every field below reads as undefined
  // and the page still renders.
  const user = useAuth().user ?? {};
  const isPhone = useResponsiveLayout().layout === 'phone';
  // The first row of each card is marked by its index, because DetailRow draws its divider above
  // itself. A card with three rows thus gets two dividers, and none under its title.
  return (
    <Stack>
      <Header user={user} isPhone={isPhone} />
      <Stack data-tour="profile-grid">
        <Columns least={isPhone ? 768 : 320}>
          {detailCardsOf(user).map(({ title, rows }) => (
            <Panel key={title} aria-label={title} className={styles.details}>
              <Title>{title}</Title>
              {rows.map(({ field, ...row }, index) => (
                <DetailRow key={field} {...row} icon={ICONS[field]} first={index === 0} />
              ))}
            </Panel>
          ))}
        </Columns>
        <Panel aria-label="Permissions">
          <Title>Permissions</Title>
          <Columns least={160} className={styles.flags}>
            {PERMISSION_FLAGS.map(([label, field]) => {
              const isSet = isTruthyFlag(user[field]);
              // The dot differs only in colour, which a screen reader can't tell, so it is
              // labelled as an image that says "Yes" or "No".
              return (
                <Row key={field} className={styles.flag}>
                  <span
                    role="img"
                    aria-label={isSet ? 'Yes' : 'No'}
                    className={mergeClasses(styles.dot, isSet && styles.set)}
                  />
                  {label}
                </Row>
              );
            })}
          </Columns>
        </Panel>
      </Stack>
    </Stack>
  );
}

function Header({ user, isPhone }: { user: SessionUser; isPhone: boolean }) {
  const styles = useStyles();
  const name = fullName(user);
  // The avatar may be stored as something other than a full address, so it is resolved against the
  // service's base address. When that gives nothing, the avatar gets no image at all and has only
  // the name to go by.
  const picture = resolveAvatarUrl(user.avatar, API_BASE_URL);
  const isActive = isTruthyFlag(user.active);
  // Centring the panel on a phone doesn't reach the items inside its rows, so each row needs this
  // class of its own.
  const line = isPhone ? styles.centredLine : undefined;
  // The group is compared with null rather than tested for truth, so a group numbered 0 still gets
  // its badge, while null and undefined get none. Each bdi keeps the text direction of an address
  // or number from disturbing what stands around it.
  return (
    <Panel data-tour="profile-header" className={mergeClasses(styles.header, isPhone && styles.centred)}>
      <PersonAvatar
        size={96}
        color="colorful"
        // Gives the same colour as in the top bar.
        idForColor={user.username || undefined}
        name={name}
        image={picture ? { src: picture } : undefined}
      />
      <Stack className={styles.who}>
        <PageTitle>{name}</PageTitle>
        <Row wrap className={line}>
          {user.email && <bdi>{user.email}</bdi>}
          {user.phone && <bdi>{user.phone}</bdi>}
        </Row>
        <Row className={line}>
          <Badge appearance="tint" color={isActive ? 'success' : 'danger'}>
            {isActive ? 'Active' : 'Inactive'}
          </Badge>
          {(user.group_id ?? null) !== null && <Badge appearance="tint">Group {user.group_id}</Badge>}
        </Row>
      </Stack>
    </Panel>
  );
}

/**
 * One labelled value with its icon. It returns a fragment, so the divider and the row become
 * direct children of the card and take its spacing.
 */
function DetailRow({
  icon,
  label,
  value,
  first,
}: {
  icon: ReactElement;
  label: string;
  value: string;
  /**
   * True for the top row of a card, which leaves out the divider.
   */
  first: boolean;
}) {
  const styles = useStyles();
  return (
    <>
      {!first && <Divider className={styles.divider} />}
      <Row>
        <span className={styles.icon}>{icon}</span>
        <div>
          <Caption>{label}</Caption>
          <Text weight="semibold">
            <bdi>{value}</bdi>
          </Text>
        </div>
      </Row>
    </>
  );
}
