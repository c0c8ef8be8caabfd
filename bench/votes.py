#!/usr/bin/env python3
"""votes.py FOLDER [WORDS]: wrong words of each page, read by one engine and voted on.

FOLDER comes from `bench_votes read` and `bench_votes vote`; beside the images that were read lies the text as printed,
NAME.txt, of which a copy belongs into FOLDER. A word counts as right when the page has it, wherever it stands. With
WORDS, those that the vote mended and those that it broke are listed.
"""
import pathlib
import re
import sys
import unicodedata
from collections import Counter

from paper.usage import wants

READINGS = ("core", "page", "third", "voted")
PLAIN = str.maketrans({"‘": "'", "’": "'", "“": '"', "”": '"', "–": "-", "—": "-", "−": "-", "·": "•", "*": "•", "●": "•"})


def words(path):
    text = unicodedata.normalize("NFKC", path.read_text(errors="replace").translate(PLAIN)).replace("''", '"')
    text = re.sub(r"(\w)-[ \t]*\r?\n\s*(\w)", r"\1\2", text)
    text = re.sub(r"(\. ?){3,}", " ", text)
    return Counter(re.sub(r"\s+([;:!?,.])", r"\1", text).split())


def main():
    wants(__doc__, 1)
    folder = pathlib.Path(sys.argv[1])
    totals = Counter()
    print("| page | words | wrong: core | page engine | third | vote | mended | broken |")
    print("|---|---|---|---|---|---|---|---|")
    for truth_file in sorted(folder.glob("*.txt")):
        truth = words(truth_file)
        missing = {name: truth - words(truth_file.with_suffix("." + name)) for name in READINGS}
        mended, broken = missing["core"] - missing["voted"], missing["voted"] - missing["core"]
        row = [truth.total()] + [missing[name].total() for name in READINGS] + [mended.total(), broken.total()]
        totals.update(dict(enumerate(row)))
        print("|", truth_file.stem, "|", " | ".join(map(str, row)), "|")
        if len(sys.argv) > 2:
            print("  mended:", *mended.elements(), "\n  broken:", *broken.elements())
    print("| all |", " | ".join(str(totals[i]) for i in range(7)), "|")


if __name__ == "__main__":
    main()
