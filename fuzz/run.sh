#!/bin/sh
# run.sh NAME [SECONDS]: fuzzes one format from its seeds; tells what it found. Without SECONDS it
# tries as many inputs as runs.txt says, however fast the machine is. SEED is that of its random
# numbers: the same one gives the same inputs, 0 new ones each time. The 30 seconds that an input may
# take here, side by side with other targets, are about two in the program itself.
cd "$(dirname "$0")"
corpus=$(mktemp -d)
mkdir -p "seeds/$1"
if [ -n "$2" ]; then
  limit=-max_total_time=$2
else
  limit=-runs=$(awk -v name="$1" '$1 == name { runs = $2 } END { print runs ? runs : 2000 }' runs.txt)
fi
../build-fuzz/bin/fuzz_$1 "$limit" -reload=0 -timeout=30 -rss_limit_mb=1000 -seed="${SEED:-0}" \
  -artifact_prefix="../build-fuzz/$1-" "$corpus" "seeds/$1" >"$corpus.log" 2>&1
status=$?
rm -r "$corpus"
if [ $status = 0 ]; then
  echo "fuzz_$1: $(grep -oE 'Done [0-9]+ runs' "$corpus.log"), nothing found"
  rm "$corpus.log"
else
  tail -n 60 "$corpus.log"
  echo "fuzz_$1 FAILED; its input is in build-fuzz/$1-*"
  exit 255  # xargs stops
fi
