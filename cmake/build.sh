#!/bin/sh
# build.sh TARGET…: installs the packages of packages.txt that are missing, then builds these targets.
# PRESET names another preset of CMakePresets.json than release.
set -e
cd "$(dirname "$0")/.."

missing=
for package in $(cat packages.txt); do
  dpkg-query -W -f='${Status}\n' "$package" 2>/dev/null | grep -q '^install ok installed' ||
    missing="$missing $package"
done
if [ -n "$missing" ]; then
  echo "Installing$missing"
  [ "$(id -u)" = 0 ] || sudo=sudo
  # A machine that has just started may still be updating itself.
  wait="-o DPkg::Lock::Timeout=600"
  $sudo apt-get $wait update -q
  $sudo env DEBIAN_FRONTEND=noninteractive apt-get $wait install -qy --no-install-recommends $missing
fi

cmake --preset "${PRESET:-release}"
cmake --build --preset "${PRESET:-release}" --target "$@"
