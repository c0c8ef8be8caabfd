"""How many characters of a page are right and in order, whatever moment a caption or a notice was read at."""
import contextlib
import functools
import io
import re
import runpy
import sys
from pathlib import Path

RULES = Path(__file__).resolve().parents[3] / "shared/pages/score"
LOOSE = 0.35  # so much of a piece may be wrong, and it is still found


@functools.cache
def rules():
    """The functions of the program that scores all pages here."""
    sys.argv, given = [str(RULES), __file__, __file__], sys.argv
    with contextlib.redirect_stdout(io.StringIO()):
        found = runpy.run_path(str(RULES))
    sys.argv = given
    return found


def words(file):
    return re.sub(" ?[☐☑☒□■]", "", " ".join(rules()["words"](file))).strip()  # tick boxes are no text


def score(page, text):
    """page: its truth lies beside it in NAME.txt, the pieces without a fixed place in NAME.free."""
    if not text.exists():
        return 0.0
    truth, found, free = words(page.with_suffix(".txt")), words(text), page.with_suffix(".free")
    if "•" not in truth:  # a browser draws the dots of its lists without telling the PDF
        found = found.replace("• ", "")
    distance = rules()["distance"]
    size, errors = len(truth), distance(truth, found)
    pieces, apart = words(free).split(" ¶ ") if free.exists() else [], 0
    for piece in sorted(pieces, key=len, reverse=True):
        wrong, end = best_match(piece, found)
        if piece in truth and wrong <= LOOSE * len(piece):
            _, length = best_match(piece[::-1], found[:end][::-1], at_start=True)
            truth, found = truth.replace(piece, "", 1), found[:end - length] + found[end:]
            apart += wrong
    return max(0.0, 1 - min(errors, apart + (distance(truth, found) if truth else len(found))) / size)


def best_match(piece, text, at_start=False):
    """(errors, end) of what is most like the piece in the text: edit distance, bit-parallel over the piece."""
    masks = {}
    for i, c in enumerate(piece):
        masks[c] = masks.get(c, 0) | 1 << i
    full, top = (1 << len(piece)) - 1, 1 << (len(piece) - 1)
    plus, minus, errors, best = full, 0, len(piece), (len(piece), 0)
    for end, c in enumerate(text, 1):
        eq = masks.get(c, 0)
        xv = eq | minus
        xh = (((eq & plus) + plus) ^ plus) | eq
        ph, mh = minus | (~(xh | plus) & full), plus & xh
        errors += bool(ph & top) - bool(mh & top)
        ph, mh = (ph << 1 | at_start) & full, (mh << 1) & full
        plus, minus = mh | (~(xv | ph) & full), ph & xv
        best = min(best, (errors, end))
    return best
