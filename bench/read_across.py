#!/usr/bin/env python3
"""read_across.py: how columns side by side are read, across or down, learnt from pages with known text.

    read_across.py make          sets 450 sheets of such columns in $PAPER_PAGES/beside/train, and takes the pages of
                                 layout_pages.py over; paper_pages.py makes the others
    read_across.py learn BIN     measures all pages with BIN/bench_read_across, prints how often the rule is right on pages that
                                 it has not seen, and writes it to Engine/DECOMP/columns/read_across_rule.h

The rule is a sum over small trees of three questions each. In a set every page weighs the same; large sets weigh little more
than small ones.
The order in which the words lie in the page's PDF file is the truth. Needs weasyprint, python3-sklearn and poppler-utils.
"""
import functools
import os
import re
import subprocess
import sys
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

import numpy
from PIL import Image

from paper import beside, scan

try:
    from sklearn.ensemble import GradientBoostingClassifier
    from sklearn.model_selection import GroupKFold
except ImportError:
    sys.exit("This bench wants the package python3-sklearn.")

PAGES = Path(os.environ.get("PAPER_PAGES", "/tmp/pages-paper"))
LAYOUT = Path("/tmp/pages-layout")
RULE = Path(__file__).resolve().parents[1] / "Engine/DECOMP/columns/read_across_rule.h"
PROCESSES = int(os.environ.get("JOBS", 3))
SHEETS, TREES, DEPTH = 450, 150, 3
WORD = re.compile(r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)"')
HEAD = """// Made by bench/read_across.py, which tells how many pairs of columns it tells right while their page is left out.
#pragma once

#include <cstddef>
#include <cstdint>

namespace decomp {{

// Three questions in turn: is this measure above its limit? The one at `place` leads to the one at 2 * place + 1, or above the
// limit at 2 * place + 2, and the last ones to the answers.
constexpr size_t QUESTIONS = 7;
struct Tree {{
    uint8_t measure[QUESTIONS]; // of PAIR_MEASURES
    float limit[QUESTIONS];
    float answer[QUESTIONS + 1]; // above 0 across
}};

constexpr float BEFORE_ALL_TREES = {start:.3f}f;
constexpr Tree TREES[] = {{
{trees}
}};

}} // namespace decomp
"""


def make_sheet(number):
    vocabulary = re.findall(r"[a-z]{2,14}", " ".join(f.read_text() for f in sorted((PAGES / "magazine/train").glob("*.txt"))))
    file = PAGES / f"beside/train/beside{number:03}.pdf"
    file.parent.mkdir(parents=True, exist_ok=True)
    beside.write(file, number, vocabulary)
    dpi = (150, 200, 200, 300)[number % 4]
    scan.save(scan.scanned(file, dpi, number % 5 == 0), file.with_suffix(".png"), dpi)


def take_page(line):
    """A page of layout_pages.py, with its PDF beside it."""
    name, _, *document, page = line.split()
    found = next(LAYOUT.glob(f"files/**/{' '.join(document)}"), None)
    target = PAGES / f"layout/train/{Path(' '.join(document)).stem}-{name}.pdf"
    target.parent.mkdir(parents=True, exist_ok=True)
    if found:
        subprocess.run(["pdfseparate", "-f", page, "-l", page, found, target], check=True, stderr=subprocess.DEVNULL)
        scan.save(Image.open(LAYOUT / f"{name}.pbm"), target.with_suffix(".png"), 300)


@functools.lru_cache(1)
def true_words(pdf):
    """The middles of the words in shares of the page, in their order."""
    page = subprocess.check_output(["pdftotext", "-raw", "-bbox", "-l", "1", pdf, "-"], text=True, errors="replace")
    width, height = map(float, re.search(r'<page width="([\d.]+)" height="([\d.]+)"', page).groups())
    return [((float(a) + float(c)) / 2 / width, (float(b) + float(d)) / 2 / height) for a, b, c, d in WORD.findall(page)]


def across(words, columns):
    """Whether the truth goes back and forth between two columns; None where it does neither that nor keeps them apart."""
    begins = []
    for side, lines in enumerate(columns):
        for left, top, right, bottom in lines:
            room = (bottom - top) * 0.35
            line = [n for n, (x, y) in enumerate(words) if left <= x <= right and top - room <= y <= bottom + room]
            begins += [(line[0], side)] if line else []
    sides = [side for _, side in sorted(begins)]
    most = 2 * min(sides.count(0), sides.count(1)) - (sides.count(0) == sides.count(1))
    share = (sum(a != b for a, b in zip(sides, sides[1:])) - 1) / max(most - 1, 1)
    return None if most < 2 or 0.25 <= share <= 0.75 else share > 0.5


def examples(program, images):
    """(set, page, measures, across) for all pairs on these pages."""
    found = []
    for line in subprocess.run([program, *images], capture_output=True, text=True).stdout.splitlines()[1:]:
        file, *columns, measures = line.split("\t")
        columns = [[tuple(map(float, box.split(","))) for box in column.split()] for column in columns]
        if (truth := across(true_words(Path(file).with_suffix(".pdf")), columns)) is not None:
            page = re.sub(r"-\d+$", "", Path(file).stem)  # variants of a page and pages of a document belong together
            found.append((Path(file).parts[-3], page, list(map(float, measures.split())), truth))
    return found


def model():
    return GradientBoostingClassifier(n_estimators=TREES, max_depth=DEPTH, learning_rate=0.1, subsample=0.5,
                                      min_samples_leaf=15, max_features=0.2, random_state=1)


def written(tree, rate):
    """One line of the table. Where a tree asks fewer questions, the answers behind them are the same."""
    questions = 2 ** DEPTH - 1
    measures, limits, answers = [0] * questions, [0.0] * questions, [0.0] * (questions + 1)

    def fill(node, place):
        if place >= questions:
            answers[place - questions] = tree.value[node][0][0] * rate
            return
        leaf = tree.children_left[node] < 0
        if not leaf:
            measures[place], limits[place] = tree.feature[node], tree.threshold[node]
        fill(node if leaf else tree.children_left[node], 2 * place + 1)
        fill(node if leaf else tree.children_right[node], 2 * place + 2)

    fill(0, 0)
    numbers = lambda values, form: ", ".join(form % value for value in values)
    return "    {{%s}, {%s}, {%s}}," % (numbers(measures, "%d"), numbers(limits, "%.3ff"), numbers(answers, "%.3ff"))


def learn(folder):
    images = sorted(str(file) for file in PAGES.glob("*/train/*.png") if file.with_suffix(".pdf").exists())
    with ProcessPoolExecutor(PROCESSES) as processes:
        parts = processes.map(functools.partial(examples, f"{folder}/bench_read_across"),
                              [images[first:first + 8] for first in range(0, len(images), 8)])
        sets, pages, measures, truth = map(numpy.array, zip(*(pair for part in parts for pair in part)))
    weights = numpy.ones(len(truth))
    for groups in (pages, sets):
        for group in set(groups):
            weights[groups == group] /= weights[groups == group].sum() ** (1 if groups is pages else 0.75)
    weights[numpy.isin(sets, ["beside", "layout"])] *= 0.4  # made for this question: all alike
    weights /= weights.mean()
    right = numpy.zeros(len(truth), bool)
    for seen, unseen in GroupKFold(8).split(measures, truth, pages):
        part = model().fit(measures[seen], truth[seen], weights[seen])
        right[unseen] = part.predict(measures[unseen]) == truth[unseen]
    for name in sorted(set(sets)):
        print(f"{name:12} {right[sets == name].mean():.3f} of {(sets == name).sum()}")
    print(f"all          {right.mean():.3f} of {len(right)}")
    rule = model().fit(measures, truth, weights)
    share = rule.init_.class_prior_[1]
    RULE.write_text(HEAD.format(start=numpy.log(share / (1 - share)),
                                trees="\n".join(written(tree.tree_, rule.learning_rate) for tree in rule.estimators_[:, 0])))


if __name__ == "__main__":
    if sys.argv[1:] == ["make"]:
        with ProcessPoolExecutor(PROCESSES) as processes:
            list(processes.map(make_sheet, range(SHEETS)))
            list(processes.map(take_page, (LAYOUT / "list.txt").read_text().splitlines()))
    elif sys.argv[1:2] == ["learn"] and len(sys.argv) == 3:
        learn(sys.argv[2])
    else:
        sys.exit(__doc__)
