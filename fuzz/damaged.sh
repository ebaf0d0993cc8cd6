#!/bin/sh
# damaged.sh BUILD FIRST LAST DRAWING…: opens and saves copies of these drawings, damaged with each
# seed from FIRST to LAST, with the program in the folder BUILD. Each has to open, or be refused in
# words: no crash, no more than PATIENCE seconds of CPU (20) and no more than MEGABYTES (1000).
# Prints a line for each, and keeps those that fail in BUILD/damaged. With the sanitizers:
#   make sanitize; PATIENCE=200 MEGABYTES=4000 fuzz/damaged.sh build-sanitize 1 10 ../shared/samples/dgn/*.dgn
build=$1 first=$2 last=$3
shift 3
mkdir -p "$build/damaged"
status=0
for drawing; do
  name=$(basename "$drawing" | sed 's/\.dwfx$/.dwf/')
  for seed in $(seq "$first" "$last"); do
    copy=$build/damaged/$seed-$name
    "$build/bin/damage" "$drawing" "$copy" "$seed" || exit
    saved=$copy.$([ $((seed % 2)) = 0 ] && echo dwg || echo dxf)
    (
      ulimit -t "${PATIENCE:-20}"
      ASAN_OPTIONS=exitcode=99 UBSAN_OPTIONS=exitcode=99:print_stacktrace=1 \
        /usr/bin/time -qf %M -o "$copy.kB" "$build/bin/kelmo" "$copy" "$saved" >/dev/null 2>"$copy.log"
    )
    case $? in
      0) result=opened ;;
      1) result=refused ;;
      3) result="not saved" ;;
      *) result="FAILED: crash or hang" ;;
    esac
    [ "$result" = opened ] || [ -s "$copy.log" ] || result="FAILED: without a word"
    megabytes=$(($(cat "$copy.kB") / 1024))
    [ $megabytes -le "${MEGABYTES:-1000}" ] || result="FAILED: too much memory"
    echo "$copy: $result, $megabytes MB"
    rm -f "$saved" "$copy.kB"
    case $result in
      FAILED*) status=1 ;;
      *) rm "$copy" "$copy.log" ;;
    esac
  done
done
exit $status
