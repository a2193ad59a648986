#!/bin/sh
# Runs what packages do when they are installed. npm puts the programs of all folders above before the system's own, and one of
# them looks for its settings there, where another user may have left some.
root=${0%/scripts/*}
before=$PATH
PATH=
IFS=:
for folder in $before; do
  case $folder in
    "$root"/*) ;;
    */node_modules/.bin) continue ;;
  esac
  PATH=$PATH${PATH:+:}$folder
done
unset IFS
: >>.prebuild-installrc
exec /bin/sh "$@"
