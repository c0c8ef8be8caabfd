#!/usr/bin/env python3
"""vote_pages.py [FOLDER]: 60 set pages with their text, clean and as poor scanners show them.

Takes the pages that layout_pages.py made, and writes NN-KIND.png with NN-KIND.txt, the text as set. Every third page is
named NN-KIND-held: no rule and no number is chosen by it.

    python3 bench/layout_pages.py && python3 bench/vote_pages.py
    bin/bench_votes read /tmp/pages-vote /tmp/pages-vote/*.png        minutes, once
    bin/bench_votes vote /tmp/pages-vote && python3 bench/votes.py /tmp/pages-vote
"""
import html
import re
import subprocess
import sys
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

COUNT = 60
SOURCE = Path("/tmp/pages-layout")
KINDS = {  # what happens to the clean page, in ImageMagick's words
    "clean": [],
    "blurred": ["-blur", "0x2.2"],
    "noisy": ["-blur", "0x1.2", "-attenuate", "1.6", "+noise", "Gaussian", "-threshold", "50%"],
    "light": ["-blur", "0x1.3", "-threshold", "54%"],
    "dark": ["-blur", "0x1.6", "-threshold", "70%"],
}


def text_of(page):
    """Lines of words; none for a page with formulas or foreign letters, whose truth would be a matter of taste."""
    lines = [re.findall(r"<word [^>]*>([^<]*)</word>", line) for line in re.findall(r"<line .*?</line>", page, re.S)]
    words = [html.unescape(word) for line in lines for word in line]
    plain = sum(bool(re.fullmatch(r"[ -~‘’“”–—]*", word)) for word in words)
    prose = sum(bool(re.fullmatch(r"[(“‘]?[A-Za-z-]{2,}[.,;:)”’]*", word)) for word in words)
    if not 250 <= len(words) <= 1000 or plain < 0.995 * len(words) or prose < 0.8 * len(words):
        return ""
    return "\n".join(" ".join(map(html.unescape, line)) for line in lines) + "\n"


def main():
    folder = Path(sys.argv[1] if len(sys.argv) > 1 else "/tmp/pages-vote")
    folder.mkdir(exist_ok=True)
    texts = [(file, text_of(file.read_text())) for file in sorted(SOURCE.glob("[0-9]*.html"))]
    texts = [pair for pair in texts if pair[1]]
    chosen = texts[:: max(1, len(texts) // COUNT)][:COUNT]
    if not chosen:
        sys.exit(f"no pages in {SOURCE}: run layout_pages.py first")

    def make(i):
        file, text = chosen[i]
        kind = list(KINDS)[i % len(KINDS)]
        name = f"{i:02}-{kind}" + ("-held" if i % 3 == 2 else "")
        (folder / f"{name}.txt").write_text(text)
        subprocess.run(["convert", "-density", "300", "-units", "PixelsPerInch", file.with_suffix(".pbm"),
                        "-colorspace", "Gray", "-depth", "8", *KINDS[kind], folder / f"{name}.png"], check=True)

    with ThreadPoolExecutor(4) as pool:
        list(pool.map(make, range(len(chosen))))
    print(f"{len(chosen)} of {len(texts)} pages in {folder}")


if __name__ == "__main__":
    main()
