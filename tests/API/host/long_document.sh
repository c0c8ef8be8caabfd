#!/bin/sh
# long_document.sh RECOGNIZE: a document that several processes read is the one that a single process makes, and so are its
# messages; when one of them is killed, another reads its pages. A disk that fills up between two pages is named.
set -eu
recognize=$1
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
cd "$folder"

page=1
while [ $page -le 14 ]; do
    convert -size 1000x300 xc:white -depth 8 -font DejaVu-Sans -pointsize 11 -density 300 -annotate +60+120 \
        "Here begins page $page of the document" -compress lzw "page$(printf %02d $page).tif"
    page=$((page + 1))
done
tiffcp -c lzw page*.tif document.tif
head -c $(($(wc -c <page01.tif) / 2)) /dev/zero | dd of=document.tif bs=1 seek=100 conv=notrunc 2>/dev/null # damages page 1

read_all() { # NAME COMMAND...: its text and messages
    name=$1
    shift
    code=0
    "$@" document.tif document.txt 2>"$name.messages" || code=$?
    echo "answer $code" >>"$name.messages"
    mv document.txt "$name.txt"
}
read_all alone taskset -c 0 "$recognize"
read_all together "$recognize"
"$recognize" document.tif document.txt 2>/dev/null &
while kill -0 $! 2>/dev/null && ! pkill -9 -P $!; do :; done
wait $! || true
mv document.txt killed.txt

grep -c "Here begins page" alone.txt
cmp alone.txt together.txt
cmp alone.messages together.messages
cmp alone.txt killed.txt

"$recognize" page02.tif '*new.txt' # on the disk, not in the library's memory
grep "page 2" './*new.txt'

trap '' XFSZ
ulimit -f 30 # blocks of 512 bytes: enough for each page, not for all
! "$recognize" document.tif full.txt 2>full.messages
grep "result: File too large" full.messages
