#!/usr/bin/env bash
# scripts/fuzz.sh SECONDS [TARGET...]: lets each fuzz target run that long, two at once. They begin with seeds from
# the tests, from installed packages and from packers. What made one fail is kept in build-fuzz/findings.
seconds=${1:?for how many seconds?}
source "$(dirname "$0")/build.sh"
install_packages clang-16 libclang-rt-16-dev zip arj gcab
build_preset fuzz
targets=("${@:2}")
[ $# -gt 1 ] || targets=($(find src -name '*_fuzz.cpp' -exec basename -a -s .cpp {} +))

# from_tests FOLDER: each text in the tests there becomes a seed; hexadecimal digits become bytes.
from_tests() {
  perl -0777 -ne '
    s/^#include.*//gm;
    my @texts = m{R"\((.*?)\)"}sg;
    my %escapes = (n => "\n", r => "\r", t => "\t", f => "\f");
    while (m{((?:"(?:[^"\\\n]|\\.)*"\s*)+)}g) {
      my $text = join "", $1 =~ m{"((?:[^"\\\n]|\\.)*)"}g;
      $text =~ s{\\(?:x([0-9A-Fa-f]{1,2})|([0-7]{1,3})|(.))}
                {defined $1 ? chr hex $1 : defined $2 ? chr oct($2) % 256 : $escapes{$3} // $3}gex;
      push @texts, $text =~ m{^(?:[0-9a-f]{2}){20,}$} ? pack("H*", $text) : $text;
    }
    for my $text (grep { length > 7 } @texts) {
      open my $seed, ">:raw", sprintf "%s/test-%04d", $ENV{seeds}, $count++;
      print $seed $text;
    }
  ' "$1"/*_test.cpp
}

# installed PATTERN...: takes small files with such names.
installed() {
  find /usr /etc/ssl -type f -size -32k -regextype egrep -iregex ".*\.($1)" -print0 |
    shuf -z -n 300 --random-source=/dev/zero | xargs -0 -r cp --backup=numbered -t "$seeds"
}

packed() {
  (
    cd "$(mktemp -d)"
    mkdir -p d/e && seq 300 >d/one && echo two >d/e/two && ln -s one d/link
    zip -qry "$seeds/a.zip" d && zip -qr0 "$seeds/0.zip" d && zip -qr -P secret "$seeds/secret.zip" d
    for format in v7 gnu pax; do tar --format=$format -cf "$seeds/$format.tar" d; done
    for method in 0 1 4; do arj a -y -r -a1 -m$method "$seeds/$method.arj" d >/dev/null; done
    gcab -c "$seeds/0.cab" d/one d/e/two && gcab -cz "$seeds/a.cab" d/one d/e/two
    gzip -c d/one >"$seeds/a.gz"
    rm -r "$PWD"
  )
}

for target in "${targets[@]}"; do
  export seeds=$PWD/$build/seeds/$target
  rm -rf "$seeds" && mkdir -p "$seeds" "$build/corpus/$target" "$build/findings"
  case $target in
    readers_fuzz) from_tests src/archives/unpack && packed && installed 'zip|jar|whl|tar|tgz|cab|arj|lzh|rar|ace|exe' ;;
    *) from_tests "$(dirname "$(find src -name "$target.cpp")")" ;;
  esac
  case $target in
    html_text_fuzz) installed 'x?html?' ;;
    rich_text_fuzz) installed 'rtf' ;;
    decoder_fuzz) installed 'eml|uue?|pem' ;;
  esac
done

export HOME=$PWD/$build
cd "$build"
printf '%s\n' "${targets[@]}" | xargs -P 2 -I{} sh -c '
  ./{} -max_total_time='"$seconds"' -timeout=20 -rss_limit_mb=3000 -artifact_prefix=findings/{}- \
    corpus/{} seeds/{} >{}.log 2>&1 && grep -a ^Done {}.log | sed "s/^/{}: /" || { echo "{} failed: '"$build"'/{}.log"; exit 1; }'
