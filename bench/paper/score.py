#!/usr/bin/env python3
"""score.py TRUTH TEXT: how much of a text was read: its characters that are right and in order, and its words in any order.

score() asks the same of a page, whatever moment a caption or a notice was read at.
"""
import re
import sys
import unicodedata
from collections import Counter
from pathlib import Path

LOOSE = 0.35  # so much of a piece may be wrong, and it is still found
SAME = {"'": "‘’", '"': "“”", "-": "–—−", "•": "·*●", "": "\u00ad"}  # what reads the same counts as the same
ALIKE = {ord(sign): plain for plain, signs in SAME.items() for sign in signs}


def plain_words(file):
    """Words divided at the end of a line are whole again; dot leaders and the blanks before a comma are no text."""
    text = Path(file).read_text(encoding="utf-8", errors="replace").translate(ALIKE)
    text = unicodedata.normalize("NFKC", text).replace("''", '"')
    for pattern, becomes in ((r"(\w)-[ \t]*\r?\n\s*(\w)", r"\1\2"), (r"(\. ?){3,}", " "), (r"\s+([;:!?,.])", r"\1")):
        text = re.sub(pattern, becomes, text)
    return text.split()


def errors_up_to(piece, text, at_start):
    """For each place in the text the errors of the piece when it ends there: edit distance, bit-parallel over the piece."""
    masks = {}
    for i, c in enumerate(piece):
        masks[c] = masks.get(c, 0) | 1 << i
    full, top = (1 << len(piece)) - 1, 1 << len(piece) >> 1
    plus, minus, errors = full, 0, len(piece)
    yield errors
    for c in text:
        eq = masks.get(c, 0)
        xv = eq | minus
        xh = (((eq & plus) + plus) ^ plus) | eq
        ph, mh = minus | (~(xh | plus) & full), plus & xh
        errors += bool(ph & top) - bool(mh & top)
        yield errors
        ph, mh = (ph << 1 | at_start) & full, (mh << 1) & full
        plus, minus = mh | (~(xv | ph) & full), ph & xv


def distance(a, b):
    *_, errors = errors_up_to(a, b, at_start=True) if a else [len(b)]
    return errors


def best_match(piece, text, at_start=False):
    """(errors, end) of what is most like the piece in the text."""
    return min((errors, end) for end, errors in enumerate(errors_up_to(piece, text, at_start)))


def right_characters(truth, text):
    truth, text = " ".join(plain_words(truth)), " ".join(plain_words(text))
    return 1 - distance(truth, text) / len(truth)


def right_words(truth, text):
    truth, text = plain_words(truth), plain_words(text)
    return sum((Counter(truth) & Counter(text)).values()) / len(truth)


def words(file):
    return re.sub(" ?[☐☑☒□■]", "", " ".join(plain_words(file))).strip()  # tick boxes are no text


def score(page, text):
    """page: its truth lies beside it in NAME.txt, the pieces without a fixed place in NAME.free."""
    if not text.exists():
        return 0.0
    truth, found, free = words(page.with_suffix(".txt")), words(text), page.with_suffix(".free")
    if "•" not in truth:  # a browser draws the dots of its lists without telling the PDF
        found = found.replace("• ", "")
    size, errors = len(truth), distance(truth, found)
    pieces, apart = words(free).split(" ¶ ") if free.exists() else [], 0
    for piece in sorted(pieces, key=len, reverse=True):
        wrong, end = best_match(piece, found)
        if piece in truth and wrong <= LOOSE * len(piece):
            _, length = best_match(piece[::-1], found[:end][::-1], at_start=True)
            truth, found = truth.replace(piece, "", 1), found[:end - length] + found[end:]
            apart += wrong
    return max(0.0, 1 - min(errors, apart + (distance(truth, found) if truth else len(found))) / size)


if __name__ == "__main__":
    print(f"characters {right_characters(*sys.argv[1:]):.4f}  words {right_words(*sys.argv[1:]):.4f}")
