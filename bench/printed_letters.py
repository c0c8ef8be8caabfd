#!/usr/bin/env python3
"""printed_letters.py PACKAGES: teaches the network of Modules/Reading/letters/letter_network.cpp letters and figures that look alike.

PACKAGES is a folder for the Debian packages with the typefaces, which are fetched once. Each of them stands in codes, numbers and words
where any of those that look like it may stand, so that the network learns their shapes and not what is beside them. A fifth of the
families of typefaces is kept for the test. A network that tells fewer of these than the one that stands there does not replace it. Takes
a quarter of an hour on eight cores; needs what printed_figures.py does.
"""
import re
import sys
from functools import partial
from pathlib import Path

import numpy

import ink_networks
import printed_signs
from printed_signs import one_of

SOURCE = Path(__file__).resolve().parent.parent / "Modules/Reading/letters"
LETTERS = re.search(r'LOOKALIKES = u"(.*)"', (SOURCE / "letter_network.h").read_text())[1].encode().decode("unicode_escape")
NO_LETTER, PAGES, FORMS = len(LETTERS), 4000, 96
ALIKE = {letter: group for group in ("111IIIlll|i[]!T", "0000OOOOoDQ", "555SSS$£§", "2Z", "8B") for letter in group}
SMALL = "aabcdeeeefghiijkllllmnnoopqrrssttuvwyz"


def word(chance):
    n = lambda end: chance.integers(end)
    small = "".join(one_of(chance, SMALL) for _ in range(1 + n(7)))
    return one_of(chance, [small, small.capitalize(), small.upper(), "I" + small, "l" + small, str(n(10 ** (1 + n(5)))), f"{n(10 ** 4)}.{n(100):02}",
                           one_of(chance, "IOSZBAEGCKT") + str(n(1000)), "".join(one_of(chance, "1Il") for _ in range(1 + n(3))),
                           "".join(one_of(chance, "0123456789ABCDEFIOSZ") for _ in range(2 + n(7)))])


def text(chance, length):
    line = ""
    while len(line) < length:
        line += "".join(one_of(chance, ALIKE[sign]) if sign in ALIKE and chance.random() < .4 else sign for sign in word(chance))
        line += one_of(chance, ["", "", "", ",", ".", ";", ")", "/"]) + " " * one_of(chance, [1, 1, 1, 1, 2, 4])
    return line[:length]


def examples_of_page(job):
    """What the network sees of the letters of one page, and which each is."""
    seed, families = job
    chance = numpy.random.default_rng(seed)
    page, signs = printed_signs.drawn(chance, partial(printed_signs.set_lines, chance, *one_of(chance, one_of(chance, families)), text))
    kinds = numpy.array([LETTERS.find(sign[0]) % (NO_LETTER + 1) for sign in signs])
    places = numpy.array([sign[1:] for sign in signs]) / ink_networks.LARGER
    used = (chance.random(len(signs)) < numpy.where(kinds == NO_LETTER, .12, 1)) & (places[:, 2] - places[:, 0] > 1.5)
    if not used.any():
        return None
    boxes, feet, capitals = places[used, :4], places[used, 4], places[used, 5]
    boxes += chance.normal(0, 1, boxes.shape) * (.2 + .01 * capitals)[:, None]
    feet += chance.normal(0, 1, len(feet)) * (.25 + .01 * capitals)
    capitals *= 1 + chance.normal(0, .015, len(feet))
    return printed_signs.looks(page, boxes, feet, capitals), kinds[used]


def main(folder):
    learnt, kept = printed_signs.families(ink_networks.typefaces(folder)[0], "Hnl")
    ink_networks.teach(examples_of_page, learnt, kept, PAGES, FORMS, NO_LETTER + 1, SOURCE / "letter_network.inc")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]).resolve())
