#!/bin/sh
# build.sh TARGET…: installs the packages of packages.txt that are missing, then builds these targets.
# PRESET names another preset of CMakePresets.json than release.
set -e
cd "$(dirname "$0")/.."

# A machine that has just started may be updating itself, and hold the locks.
packages() {
  until errors=$($sudo env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get "$@" 3>&1 >&2 2>&3); do
    case $errors in
      *"get lock"*) echo "Waiting until another installation is done"; sleep 5 ;;
      *) echo "$errors" >&2; return 1 ;;
    esac
  done
}

missing=
for package in $(cat packages.txt); do
  dpkg-query -W -f='${Status}\n' "$package" 2>/dev/null | grep -q '^install ok installed' ||
    missing="$missing $package"
done
if [ -n "$missing" ]; then
  echo "Installing$missing"
  [ "$(id -u)" = 0 ] || sudo=sudo
  packages update -q
  packages install -qy --no-install-recommends $missing
fi

cmake --preset "${PRESET:-release}"
cmake --build --preset "${PRESET:-release}" --target "$@"
