#!/usr/bin/env bash
# bench/all.sh [FOLDER]: every figure of zarvane-bench in one run, on files that it makes in FOLDER (default /var/tmp;
# it needs 8 GB there for some minutes). Peers: zip unzip pigz ripgrep jdupes rsync curl lftp python3-pyftpdlib.
scratch=$(mktemp -d "$(realpath "${1:-/var/tmp}")/zarvane-bench.XXXXXX") || exit
trap 'kill $(jobs -p) 2>/dev/null || true; rm -rf "$scratch"' EXIT
source "$(dirname "$0")/../scripts/build.sh"
build_preset release zarvane zarvane-bench >/dev/null
program=$PWD/$build/zarvane-bench bench=$PWD/bench
cd "$scratch"
export HOME=$scratch XDG_RUNTIME_DIR=$scratch QT_QPA_PLATFORM=offscreen QT_LOGGING_RULES='*.warning=false'
unset XDG_CONFIG_HOME XDG_DATA_HOME XDG_CACHE_HOME XDG_STATE_HOME

measure() {
  sync  # what the last one wrote must not slow this one
  printf '\n== %s\n' "$*"
  "$program" "$@"
}

# make_tree FOLDER SUBFOLDERS FILES_IN_EACH
make_tree() {
  local folder file
  for folder in $(seq "$2"); do
    mkdir -p "$1/$folder"
    for file in $(seq "$3"); do echo "$folder $file" >"$1/$folder/$file.txt"; done
  done
}

make_tree flat 1 100000
measure start
measure panel flat/1
measure keys flat/1
measure tabs /usr/bin
measure scroll
measure compare-panels
measure rename

make_tree small 1000 100
measure copy small small.copy
measure delete small.copy

make_tree mixed 300 234
for file in $(seq 234); do printf "mixed/%s/$file.txt\n" {1..300}; done | zip -q mixed.zip -@
cp -a /usr/include include
zip -qry include.zip include && tar czf include.tar.gz include && zip -qr small.zip small
head -c 1G /dev/urandom >random.bin && zip -q0 random.zip random.bin
mkdir unpacked
measure unpack include.zip unpacked
measure unpack mixed.zip unpacked
measure test include.tar.gz
measure enter small.zip
measure pack include packed.zip
measure pack include packed.tgz
measure pack include/stdio.h random.zip
rm random.zip

measure find include pthread_cond_signal
measure duplicates include
mkdir big
for name in 1 2 3; do head -c 500M random.bin >"big/$name"; done
for name in 4 5; do tail -c 500M random.bin >"big/$name"; done
measure duplicates big
rm -r big
measure copy include include.copy
mkdir mirror
measure sync include mirror
measure sync include mirror
measure checksum include include.md5
seq -f 'This is line %.0f of a long text' 500000 >old.txt && sed '0~1000s/long/changed/' old.txt >new.txt
measure compare old.txt new.txt

truncate -s 10G sparse.bin
measure view sparse.bin
for _ in $(seq 110); do cat old.txt; done >long.txt
measure search long.txt nowhere
rm long.txt

head -c 2M random.bin >short.bin
measure cable short.bin cabled.bin

measure listing
make_tree server/tree 20 100
ln random.bin server/
mkdir fetched
# serve ADDRESS [OPTIONS]: sets $port
serve() {
  /usr/bin/python3 -m pyftpdlib -i "$1" -p 0 -w -d server "${@:2}" 2>server.log &
  until port=$(grep -oP "server on $1:\K\d+" server.log); do kill -0 $!; sleep 0.1; done
}
serve 127.0.0.1
# First: right after the other rounds have deleted their files, uploads of small ones are slow and uneven.
measure put server/tree "ftp://127.0.0.1:$port/sent"
measure get "ftp://127.0.0.1:$port/random.bin" fetched
measure get "ftp://127.0.0.1:$port/tree/" fetched
measure put random.bin "ftp://127.0.0.1:$port/sent.bin"

# Small files over a connection with a delay of 50 ms there and back, where the system allows a network for that.
make_tree far 4 5
export program
export -f measure serve
if unshare -rn test -w /dev/net/tun; then
  unshare -rn "$bench/far_network.py" 25 bash -c '
    serve 10.99.0.1 -n 10.99.0.2
    measure put far "ftp://10.99.0.2:$port/far"
    measure get "ftp://10.99.0.2:$port/far/" fetched
    kill $!'
fi
