#!/usr/bin/env python3
"""camera_pages.py PAGES [FIRST STEP]: how photographed pages are read, as they are, corrected, and corrected by the peer.

PAGES is a folder that layout_pages.py has written. bench_camera photographs every STEP-th page and corrects it; each
picture is then read, and its characters in order are counted against the page's own text. A row for each page, the
means, and the number of pages that lost more than a point against the flat page. "again" is the flat page taken once
more: what is lost there is chance. "undone" is the photograph as its true camera shows it: what is lost there is not in
the picture.
"""
import html
import os
import pathlib
import re
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor

from paper.score import right_characters
from paper.usage import wants

PROJECT = pathlib.Path(__file__).resolve().parent.parent
BIN = PROJECT / "build/release/bin"
KINDS = ["flat", "again", "seen", "undone", "ours", "peer"]


def text_of(page):
    lines = re.findall(r"<line .*?</line>", page, re.S)
    return "\n".join(" ".join(html.unescape(w) for w in re.findall(r"<word [^>]*>([^<]*)<", line)) for line in lines)


def read(image, truth):
    text = image.with_suffix(".txt")
    run = subprocess.run([BIN / "recognize", image, text], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    if run.returncode or not text.exists():
        return 0.0
    return right_characters(truth, text)


def main():
    wants(__doc__, 1)
    pages = pathlib.Path(sys.argv[1])
    first, step = (sys.argv[2:4] + ["0", "5"])[:2] if len(sys.argv) > 3 else ("0", "5")
    with tempfile.TemporaryDirectory(dir=os.environ.get("TMPDIR", "/tmp")) as name:
        folder = pathlib.Path(name)
        report = subprocess.check_output([BIN / "bench_camera", pages, first, step, folder], text=True).splitlines()
        rows = {row[:3]: row for row in report[1:-1]}
        for number in rows:
            (folder / f"{number}.truth").write_text(text_of((pages / f"{number}.html").read_text()))
        jobs = [(number, kind) for number in rows for kind in KINDS]
        with ThreadPoolExecutor(int(os.environ.get("JOBS", os.cpu_count()))) as pool:
            scores = dict(zip(jobs, pool.map(
                lambda job: read(folder / f"{job[0]}.{job[1]}.png", folder / f"{job[0]}.truth"), jobs)))
    print(report[0].ljust(len(report[0]) + 11) + "  " + "  ".join(kind.ljust(6) for kind in KINDS))
    for number, row in rows.items():
        print(row.ljust(len(report[0]) + 11), "  ".join(f"{scores[number, kind]:.4f}" for kind in KINDS))
    print(report[-1])
    for kind in KINDS:
        values = [scores[number, kind] for number in rows]
        lost = sum(scores[number, "flat"] - scores[number, kind] > 0.01 for number in rows)
        against = sum(scores[number, "undone"] - scores[number, kind] > 0.01 for number in rows)
        print(f"{kind}: {sum(values) / len(values):.4f} of the characters; {lost} pages lost more than a point, "
              f"{against} against undone")


main()
