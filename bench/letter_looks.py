#!/usr/bin/env python3
"""letter_looks.py PACKAGES: measures how letters and figures look in many typefaces, for Modules/Reading/print/letter_looks.cpp.

PACKAGES is a folder for the Debian packages with the typefaces, which are fetched once. Of each letter the table keeps a few looks,
such that its other ones are near to one of them. Needs python3-numpy and python3-pil.
"""
import sys
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

import numpy
from PIL import Image, ImageDraw, ImageFont

import packages

TARGET = Path(__file__).resolve().parent.parent / "Modules/Reading/print/letter_looks.inc"
LETTERS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789&@"
COLUMNS, ROWS, LOOKS = 8, 12, 10  # parts of a shape, as in print_shape.h; of a letter
ROUNDS = 12
TYPEFACES = """adf-accanthis adf-baskervald adf-berenis adf-gillius adf-ikarius adf-irianis adf-libris adf-mekanus adf-oldania
adf-romande adf-solothurn adf-switzera adf-tribun adf-universalis adf-verana allerta apropal arapey bajaderka bebas-neue beteckna
blankenburg cabin cantarell cardo century-catalogue cherrybomb comfortaa comic-neue crosextra-caladea crosextra-carlito dancingscript
dejavu-core dejavu-extra dosis dustin ebgaramond essays1743 eurofurence fanwood gnutypewriter goudybookletter havana inconsolata inter
isabella junicode jura karla kaushanscript lato league-spartan leckerli-one levien-museum levien-typoscript liberation lindenhill
linuxlibertine lobster oldstandard open-sans roboto-unhinted urw-base35""".split()


def looks_in(path):
    """Of each letter the ink's share of each part of its box."""
    font = ImageFont.truetype(str(path), 64)
    missing = bytes(font.getmask("\uf8f7"))
    looks = {}
    for letter in LETTERS:
        sheet = Image.new("L", (240, 240))
        ImageDraw.Draw(sheet).text((60, 60), letter, 255, font)
        black = numpy.asarray(sheet) > 127
        if black.any() and bytes(font.getmask(letter)) != missing:
            rows, columns = (numpy.flatnonzero(black.any(axis)) for axis in (1, 0))
            box = black[rows[0]:rows[-1] + 1, columns[0]:columns[-1] + 1]
            large = numpy.kron(box, numpy.ones((ROWS, COLUMNS)))
            looks[letter] = large.reshape(ROWS, box.shape[0], COLUMNS, box.shape[1]).mean((1, 3)).ravel()
    return looks


def choose(looks):
    """The middles of groups that are alike."""
    chance = numpy.random.default_rng(1)
    middles = looks[chance.choice(len(looks), LOOKS, replace=False)]
    for _ in range(ROUNDS):
        away = abs(looks[:, None] - middles[None]).mean(2)
        group = away.argmin(1)
        for i in range(LOOKS):
            middles[i] = numpy.median(looks[group == i], 0) if (group == i).any() else looks[away.min(1).argmax()]
    return middles


def main(folder):
    for name in TYPEFACES:
        packages.unpack("fonts-" + name, folder, folder / name, "*.ttf", "*.otf")
    odd = "symbol", "d050", "biolinum_k", "initial", "dings", "ornament"
    fonts = [p for p in sorted(folder.rglob("*.?tf")) if not any(word in p.name.lower() for word in odd)]
    with ProcessPoolExecutor() as pool:
        all_looks = list(pool.map(looks_in, fonts))
    lines = ["// Made by bench/letter_looks.py."]
    for letter in LETTERS:
        for look in choose(numpy.array([looks[letter] for looks in all_looks if letter in looks])):
            lines.append("{U'%s', \"%s\"}," % (letter, "".join("%x" % round(15 * part) for part in look)))
    TARGET.write_text("\n".join(lines) + "\n")
    print(len(fonts), "typefaces")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]))
