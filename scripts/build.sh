# Sourced by ./run and ./test: installs the Debian packages that are missing and builds what changed.
# Sets $build, the build folder.
set -euo pipefail
cd "$(dirname "${BASH_SOURCE[0]}")/.."

# A Debian that was installed with a password for root has no sudo.
as_root() {
  if [ "$(id -u)" = 0 ]; then
    sh -c "$1"
  elif command -v sudo >/dev/null; then
    sudo sh -c "$1"
  else
    echo "That needs the password of root."
    su - -c "$1"
  fi
}

install_packages() {
  local missing=() name
  for name in "$@"; do
    [ "$(dpkg-query -W -f='${db:Status-Status}' "$name" 2>/dev/null)" = installed ] || missing+=("$name")
  done
  [ ${#missing[@]} -eq 0 ] && return
  echo "Installing ${missing[*]}"
  as_root "apt-get update -q &&
    DEBIAN_FRONTEND=noninteractive apt-get install -q -y --no-install-recommends ${missing[*]}"
}

# build_preset PRESET [TARGET...]: without targets everything. The build folder remembers ZARVANE_WERROR,
# since a change of it compiles everything again.
build_preset() {
  cmake --preset "$1" ${ZARVANE_WERROR:+-DCMAKE_COMPILE_WARNING_AS_ERROR="$ZARVANE_WERROR"} >/dev/null
  cmake --build --preset "$1" ${2:+--target "${@:2}"}
  build=build-$1
}

install_packages g++ cmake ninja-build pkg-config lld ccache zlib1g-dev libicu-dev libpcre2-dev \
  libdeflate-dev libmspack-dev libarchive-dev nettle-dev \
  qt6-multimedia-dev qt6-image-formats-plugins gstreamer1.0-plugins-base gstreamer1.0-plugins-good gstreamer1.0-libav \
  qt6-base-dev libqt6svg6 libxcb1-dev libgl-dev libgtest-dev shared-mime-info fonts-dejavu-core
