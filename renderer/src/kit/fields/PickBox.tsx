import type { ReactElement, Ref } from 'react';
import { Input, makeStyles, mergeClasses } from '@fluentui/react-components';
import { ChevronDownRegular } from '@fluentui/react-icons';
import { focusOn } from './figureBoxes';
import { usePickList, type PickListProps, type PickOption } from './pickList';
import { showWhole } from './showWhole';

interface PickBoxProps<Option extends PickOption> extends PickListProps<Option> {
  'aria-label'?: string;
  'aria-invalid'?: boolean;
  id?: string;
  placeholder?: string;
  /** Large, unless it says otherwise. */
  size?: 'medium' | 'large';
  contentAfter?: ReactElement;
  className?: string;
  inputRef?: Ref<HTMLInputElement>;
}

const useStyles = makeStyles({
  box: { width: '100%', minWidth: 0 },
  chevron: { cursor: 'pointer' },
});

/** A text box with a list to pick from. With `onTaken` it takes nothing else, and looks like the drop-down lists of a dialog. */
export function PickBox<Option extends PickOption>(props: PickBoxProps<Option>) {
  const { value, onType, options, onPick, onEnter, marksFirst, onLeave, pickedKey, onTaken, inputRef, ...look } = props;
  const { contentAfter, className, ...field } = look;
  const styles = useStyles();
  const { box, list, open, replaces, targetRef, show, close, openSoon } = usePickList(
    { value, onType, options, onPick, onEnter, marksFirst, onLeave, pickedKey, onTaken },
    inputRef,
  );
  const chevron = (
    <ChevronDownRegular
      className={styles.chevron}
      // The box keeps the focus, and with it its list.
      onMouseDown={(event) => event.preventDefault()}
      onClick={({ currentTarget }) => {
        if (open) return close();
        focusOn(currentTarget.closest('.fui-Input')?.querySelector('input'));
        show();
      }}
    />
  );
  return (
    <>
      <Input
        size={onTaken ? 'medium' : 'large'}
        {...field}
        {...box}
        className={mergeClasses(styles.box, className)}
        root={{ ref: targetRef }}
        autoComplete="off"
        aria-autocomplete="list"
        value={value}
        onPointerEnter={showWhole}
        contentAfter={onTaken ? chevron : contentAfter}
        onFocus={(event) => {
          box.onFocus(event);
          if (replaces) event.target.select();
        }}
        onChange={({ currentTarget, nativeEvent }, { value: text }) => {
          onType(text);
          // The page removes what a scanner typed into the box, and that is no reason to show the list.
          if (nativeEvent.isTrusted) openSoon(() => currentTarget.value !== text);
          else close();
        }}
        onMouseDown={(event) => {
          if (!replaces || open) return;
          // The browser would put the caret into the text, where typing adds to it.
          event.preventDefault();
          focusOn(event.currentTarget);
          event.currentTarget.select();
        }}
        onClick={show}
        // What is wrong with the text is said where the list would be. Enter still picks what was typed.
        onInvalid={close}
      />
      {list}
    </>
  );
}
