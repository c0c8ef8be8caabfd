#!/usr/bin/env python3
"""printed_signs.py PACKAGES: teaches the network of Modules/Reading/signs/sign_network.cpp everyday signs in hundreds of typefaces.

PACKAGES is a folder for the packages with the typefaces, which are fetched once, from Debian and from npm. The signs stand where people
print them, among numbers and words in the letters of a dozen languages, and each is seen as its ink and at its place in the line. What is
none of them is taught as well: letters, figures, two that touch, parts of one, specks, and what tills print, which cross their zeros. An
eighth of the families of typefaces is kept for the test. A network that tells fewer of these than the one that stands there does not
replace it. Takes half an hour on eight cores; needs npm and what printed_figures.py does.
"""
import re
import sys
import zlib
from functools import partial
from pathlib import Path

import numpy
from PIL import Image, ImageDraw, ImageFont

import ink_networks
import printed_figures
from ink_networks import LARGER

SOURCE = Path(__file__).resolve().parent.parent / "Modules/Reading/signs"
SIGNS = re.search(r'EVERYDAY_SIGNS = UR"\((.*)\)"', (SOURCE / "sign_network.h").read_text())[1]
EVERYDAY_TYPE = "liberati carlito caladea arimo nimbussa nimbusro dejavusa dejavuse opensans roboto".split()  # begins of file names
NO_SIGN, PAGES, FORMS = len(SIGNS), 20000, 160
ABOVE, BELOW, WIDTH = 1.35, .45, 2.2  # what is seen of the line, in heights of a capital: as in ink_network.cpp
IN_DOTS, OF_TILLS = .15, "%%%%%%@#*$&/=+|_<>~"  # of the pages; the signs that these have
PLAIN = "'.,:-"  # in all text, so that lines need no more of them
WIDE = '%‰«»„“”"=½¼¾_-~\\/'  # half of one may be another
ALIKE = {"–": "-", "—": "-"}
SMALL = ["abcdefghijklmnopqrstuvwxyz"] * 20 + ["äöüß", "éèêàçùôîœ", "áéíóúñ", "àèéìòù", "ãõáéíóúâêôç", "ąćęłńóśźż", "áčďéěíňóřšťúůýž", "åäö", "æøå",
                                              "ăâîșț", "áéíóöőúüű"]
# Where signs (here: □) stand, among numbers (9) and words (w).
PLACES = {"%": "9%|9 %|9%.", "‰": "9‰|9 ‰", "°": "9 °C|9°C|9°|9 °F", "º": "n.º 9|n.º|9.º|9º|Nº 9|N.º", "ª": "9.ª|9ª|M.ª|D.ª", "§": "§ 9|§9|§§ 9|(§ 9)",
          "&": "w & w|A&B|& w", "@": "w@w.com|@w|info@w|9 @ 9", "#": "#9|#w", "€£$": "□9|9 □|9□|□ 9", "µ": "9 µg|9 µm|µl|(µg/l)|9 µmol/l|µ|9 µF",
          "Ω": "9 Ω|9Ω|9 kΩ|MΩ", "Ø": "Ø 9|Ø9|Ø", "×±≤≥<>=+": "9 □ 9|9□9|□ 9|□9|a □ 9", "½¼¾": "9□|□|9 □|□ l", "²³¹": "9 m□|m□|cm□|w□|9□|km□",
          "•": "• w|w • w|•", "©": "© 9|©w|© w", "®™": "w□|w □", "†‡": "□ 9|□w|w□|9□", "*": "9*|w*|* w|*w|* 9|**", "|": "9 □ 9|w □ w|□ w|9□9|□",
          "/": "w/w|9/9|9 / 9|w/|€/m|km/h",
          "\\": "C:\\w|\\w\\w", "_": "w_w", "~": "~ 9|~9|/~w", "{}": "{w}|{9}", "„“”": "„w“|„w”|“w”", "«»": "«w»|« w »|»w«", '"': '"w"|9"|"9"|"w|w"|("w', "‘’": "w’s|w’w|‘w’|w’"}

# Other signs, which are none of them.
OTHERS = ["9'", "[9]", "[w]", "(9)", "w!", "w?", "w;", "9-", "- w", "w · w", "·", "^", "¿w?", "¡w!"]


# ---- text ----

def one_of(chance, texts):
    return texts[chance.integers(len(texts))]


def word(chance):
    letters = "".join(one_of(chance, one_of(chance, SMALL)) for _ in range(chance.integers(1, 9)))
    letters = one_of(chance, [letters] * 6 + [letters.capitalize()] * 3 + [letters[:5].upper()] * 2)
    return one_of(chance, [letters] * 14 + [letters + one_of(chance, [*".,;:!?…", "..."])] * 4 +
                  [f"({letters})", f"{letters} – {letters}", f"{letters}—{letters}", letters + one_of(chance, "-/'’") + letters[:2]])


def number(chance):
    form = one_of(chance, ["0", "00", "000", "0000", "00.00", "000,00", "0.000,00", "00.00.0000", "00:00", "000-00000"])
    return re.sub("0", lambda _: str(chance.integers(10)), form)


def fill(chance, place):
    filled = re.sub(r"\bw\b|(?<=_)w|w(?=_)", lambda _: word(chance).strip(".,;:!?()…"), place)
    return re.sub("9", lambda _: number(chance), filled)


def with_sign(chance, signs=SIGNS):
    sign = one_of(chance, [sign for sign in signs if sign not in PLAIN])
    places = next(places for signs, places in PLACES.items() if sign in signs).split("|")
    return fill(chance, one_of(chance, places * 5 + ["□", "w□", "□w", "9□", "□9"])).replace("□", sign)


def with_other(chance):
    return fill(chance, one_of(chance, OTHERS))


def text(chance, length, with_sign=with_sign):
    line = ""
    while True:
        more = one_of(chance, [with_sign] * 6 + [number, with_other] + [word] * 3)(chance)
        if len(line) + len(more) >= length:
            return line
        line += more + " " * one_of(chance, [1, 1, 1, 1, 2, 4])


def text_of_till(chance, length):
    return one_of(chance, [printed_figures.text, partial(text, with_sign=partial(with_sign, signs=OF_TILLS))])(chance, length)


# ---- pages ----

class Typeface:
    def __init__(self, path, pixels):
        self.font = ImageFont.truetype(str(path), max(6, round(pixels)))
        self.boxes = {"\uffff": None}
        self.missing = bytes(self.font.getmask("\uffff"))

    def box(self, sign):
        """Of its ink, from the start of the line; None for what it lacks."""
        if sign not in self.boxes:
            left, top, _, _ = self.font.getbbox(sign, anchor="ls")
            mask = self.font.getmask(sign)
            ink = mask.getbbox() if bytes(mask) != self.missing else None
            self.boxes[sign] = ink and numpy.add((left, top, left, top), ink)
        return self.boxes[sign]


def set_lines(chance, path, size, text, height, sheet):
    """The ink of each sign with the line's foot and the height of a capital. text(chance, length) answers a line."""
    face, small = Typeface(path, 100 * height / size), Typeface(path, 100 * height / size * chance.uniform(.55, .7))
    capital, signs = -face.box("H")[1], []
    stretch = 1 if chance.random() < .5 else chance.normal(1, .12)
    apart = 0 if chance.random() < .8 else chance.uniform(-.04, .1) * height
    picture = Image.new("L", (int(sheet.shape[1] / stretch), sheet.shape[0]))
    pen = ImageDraw.Draw(picture)
    foot = 1.6 * height
    while foot < sheet.shape[0] - height:
        x = height
        for word in re.findall("[^ ]+ *", text(chance, int((picture.width - 2 * height) / (face.font.getlength("n") + apart)))):
            raised = chance.integers(1, 4) if chance.random() < .05 else len(word)  # from this letter on
            for i, sign in enumerate(word):
                used, lift = (small, .4 * capital) if i >= raised and re.match("[0-9a-zA-Z]", sign) else (face, 0)
                if (ink := used.box(sign)) is not None:
                    pen.text((x, foot - lift), sign, 255, used.font, anchor="ls")
                    left, top, right, bottom = ink + [x, foot - lift, x, foot - lift]
                    kind = sign if not lift else {"1": "¹", "2": "²", "3": "³"}.get(sign, "x")
                    if not (lift and sign in "oOa0"):  # nobody can tell them from ° and ª by their looks
                        signs.append((kind, left * stretch, top, right * stretch, bottom, foot, capital))
                x += used.font.getlength(sign) + apart
        foot += height * chance.uniform(1.7, 2.6)
    if chance.random() < .3:
        for _ in range(chance.integers(3, 25)):
            put_speck(chance, pen, chance.uniform(height, picture.width - 2 * height), chance.uniform(0, picture.height), height)
    sheet[:] = numpy.asarray(picture.resize(sheet.shape[::-1], Image.BILINEAR)) / 255
    return signs


def set_in_dots(chance, cells, text, height, sheet):
    """As tills print, which cross their zeros, and whose per cent signs look like fractions."""
    stretch = chance.uniform(.8, 1.8)
    figures, capital = (numpy.flatnonzero(cells[sign].any(1)) for sign in "8H")
    down = height / len(figures)
    signs = []
    for sign, left, top, right, bottom in printed_figures.set_in_dots(chance, cells, height, stretch, sheet, text):
        foot = top + (capital[-1] + 1 - numpy.flatnonzero(cells[sign].any(1))[0]) * down
        signs.append((sign, left, top, right, bottom, foot, len(capital) * down))
    return signs


def put_speck(chance, pen, x, y, height):
    wide, high = height * chance.uniform(.08, .6), height * chance.uniform(.05, .4)
    if chance.random() < .5:
        pen.ellipse((x, y, x + wide, y + high), fill=255)
    else:
        pen.line((x, y, x + wide, y + high), fill=255, width=max(1, int(height * chance.uniform(.05, .15))))


def drawn(chance, set_signs):
    """A page, good or bad, and its signs as set_signs(height, sheet) answers them."""
    height = LARGER * numpy.exp(chance.uniform(numpy.log(11), numpy.log(36)))
    sheet = numpy.zeros((int(min(500 * LARGER, 18 * height)) // LARGER * LARGER, 900 * LARGER), numpy.float32)
    signs = set_signs(height, sheet)
    if chance.random() > .35:
        sheet = ink_networks.printed(chance, sheet, height)
    return ink_networks.scanned(chance, sheet.reshape(-1, LARGER, sheet.shape[1] // LARGER, LARGER).mean((1, 3)), height / LARGER), signs


def looks(page, boxes, feet, capitals):
    """What the network sees of them: their ink, and where the line runs there."""
    inLine = numpy.stack([(boxes[:, 0] + boxes[:, 2] - WIDTH * capitals) / 2, feet - ABOVE * capitals, WIDTH * capitals, (ABOVE + BELOW) * capitals], 1)
    return ink_networks.looks(page, ink_networks.around(boxes), inLine)


def examples_of_page(job):
    """What the network sees of the signs of one page, and which each is."""
    seed, (families, dots) = job
    chance = numpy.random.default_rng(seed)
    if chance.random() < IN_DOTS:
        page, signs = drawn(chance, partial(set_in_dots, chance, one_of(chance, dots)[1], text_of_till))
    else:
        page, signs = drawn(chance, partial(set_lines, chance, *one_of(chance, one_of(chance, families)), text))
    if len(signs) < 4:
        return None

    kinds = numpy.array([SIGNS.find(ALIKE.get(sign[0], sign[0])) % (NO_SIGN + 1) for sign in signs])
    places = numpy.array([sign[1:] for sign in signs]) / LARGER
    boxes, feet, capitals = places[:, :4].copy(), places[:, 4], places[:, 5]
    for i, (left, top, right, bottom) in enumerate(places[:-1, :4]):
        lot, end = chance.random(), i + 1
        while end < min(i + 4, len(places)) and feet[i] == feet[end] and places[end, 0] - places[end - 1, 2] < .5 * capitals[i]:
            end += 1
        if lot < .1 and end > i + 1:  # two that touch, or more
            some = places[i:chance.integers(i + 2, end + 1)]
            boxes[i] = some[:, 0].min(), some[:, 1].min(), some[:, 2].max(), some[:, 3].max()
        elif lot < .14 and right - left > .35 * capitals[i] and signs[i][0] not in WIDE:  # a part of one
            cut = left + (right - left) * chance.uniform(.35, .65)
            boxes[i] = (left, top, cut, bottom) if lot < .12 else (cut, top, right, bottom)
        else:
            continue
        kinds[i] = NO_SIGN
    boxes += chance.normal(0, 1, boxes.shape) * (.2 + .015 * capitals)[:, None]
    feet += chance.normal(0, 1, len(feet)) * (.3 + .02 * capitals)
    capitals *= 1 + chance.normal(0, .035, len(feet))

    paper = numpy.median(page)

    def is_legible(box):
        left, top, right, bottom = box.astype(int).clip(0)
        return right > left and page[top:bottom + 1, left:right + 1].min(initial=255) < paper - 40

    isCommon = [sign[0] in PLAIN or (sign[0].isalnum() and sign[0] not in SIGNS) for sign in signs]
    share = numpy.where(isCommon, .4, 1)
    used = (chance.random(len(signs)) < share) & [is_legible(box) for box in boxes]
    boxes, feet, capitals = boxes[used], feet[used], capitals[used]
    return (looks(page, boxes, feet, capitals), kinds[used]) if used.any() else None


def families(outlines, signs):
    """The typefaces that have these signs, to learn from and for the test.

    Those with many weights are not seen more often than others, but those that most letters are written in are a quarter of all.
    """
    all = {}
    for path, size in outlines:
        if not any(Typeface(path, 50).box(sign) is None for sign in signs):
            all.setdefault(re.split("[-_.[]", path.name)[0][:8].lower(), []).append((path, size))
    kept = [faces for name, faces in all.items() if zlib.crc32(name.encode()) % 8 == 0]
    learnt = [faces for name, faces in all.items() if faces not in kept for _ in range(9 if name in EVERYDAY_TYPE else 1)]
    print(len(all) - len(kept), "families, and for the test", len(kept), flush=True)
    return learnt, kept


def main(folder):
    outlines, dots = ink_networks.typefaces(folder, ink_networks.WEB)
    learnt, kept = families(outlines, "Hn§½“")
    ink_networks.teach(examples_of_page, (learnt, dots), (kept, dots), PAGES, FORMS, NO_SIGN + 1, SOURCE / "sign_network.inc")


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]).resolve())
