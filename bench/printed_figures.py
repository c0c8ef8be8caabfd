#!/usr/bin/env python3
"""printed_figures.py PACKAGES: teaches the network of Modules/Reading/figures/figure_network.cpp the figures of hundreds of typefaces.

PACKAGES is a folder for the Debian packages with the typefaces, which are fetched once. Half of the pages are set in dots, as tills
print. They are drawn clear, pale, worn, burnt, soft, noisy, black and white; a fifth of the typefaces is kept for the test. A network
that reads fewer of these than the one that stands there does not replace it. Takes ten minutes on eight cores. Needs python3-torch,
python3-scipy and python3-pil; numpy is much faster with libopenblas0.
"""
import gzip
import io
import re
import struct
import sys
from concurrent.futures import ProcessPoolExecutor
from itertools import islice
from pathlib import Path

import numpy
import torch
from PIL import Image, ImageDraw, ImageFont
from PIL.PcfFontFile import PcfFontFile
from scipy.ndimage import gaussian_filter, zoom
from torch.nn import functional

import packages

TARGET = Path(__file__).resolve().parent.parent / "Modules/Reading/figures/figure_network.inc"
OUTLINES = """adf-accanthis adf-baskervald adf-gillius adf-ikarius adf-irianis adf-romande adf-switzera adf-tribun adf-universalis
adf-verana anonymous-pro b612 bebas-neue cantarell comfortaa courier-prime crosextra-caladea crosextra-carlito dejavu-extra dosis
ebgaramond fanwood firacode freefont-ttf gnutypewriter go goudybookletter hack hermit inconsolata jetbrains-mono junicode karla lato
league-spartan liberation2 linuxlibertine monofur monoid mononoki ocr-a ocr-b oldstandard open-sans opendin play prociono quicksand
roboto-slab roboto-unhinted sil-andika sil-charis sora stix texgyre urw-base35 vollkorn 3270""".split()
DOTS = ["console-setup-linux", "xfonts-base", "xfonts-75dpi", "xfonts-100dpi", "xfonts-terminus"]
NO_FIGURES = ["symb", "dings", "d050", "math", "initial", "ornament", "arabic", "hebrew", "greek", "ethiop", "jis", "gb", "han", "ksc",
              "olgl", "curs", "micro", "nil2"]
FIGURES = "0123456789"
LIKE_FIGURES = "oOQDIl|i"  # nobody can tell them from 0 and 1 by their looks alone
COLUMNS, ROWS, RIM, NARROWEST = 16, 24, 2, .5  # as in figure_network.cpp
NO_FIGURE, PAGES = 10, 1400
LARGER = 3  # pages are drawn at this size
WORDS = """TOTAL CASH CHANGE TAX INVOICE QTY ITEM PRICE AMOUNT RM RM RM EUR SUB BALANCE Total Cash Change Amount Rate Net Date Time Visa
No. Tel Fax PCS KG Discount Sales Bill Table Summary the and of with for page table milk bread paint board""".split()


# ---- typefaces ----

def dots_of(path):
    """Of each sign the dots in a cell that all share; None for a typeface without figures of one width."""
    data = gzip.open(path).read()
    if path.name.endswith(".pcf.gz"):
        glyphs = {chr(c): glyph for c, glyph in enumerate(PcfFontFile(io.BytesIO(data)).glyph[:127]) if glyph and c > 32}
        if len({glyphs[c][0][0] for c in FIGURES + "Mi"}) > 1:
            return None
        top, bottom = min(g[1][1] for g in glyphs.values()), max(g[1][3] for g in glyphs.values())
        cells = {}
        for sign, ((advance, _), (left, up, _, _), _, image) in glyphs.items():
            cell = cells[sign] = numpy.zeros((bottom - top, advance), bool)
            dots = numpy.asarray(image, bool)[:, :max(0, advance - max(0, left))]
            cell[up - top:up - top + dots.shape[0], max(0, left):max(0, left) + dots.shape[1]] = dots
        return cells
    if data[:2] == b"\x36\x04":
        start, size, height, width = 4, data[3], data[3], 8
    else:
        start, _, _, size, height, width = struct.unpack("<6I", data[8:32])
    rows = numpy.frombuffer(data, numpy.uint8, size * 127, start).reshape(127, height, -1)
    return {chr(c): numpy.unpackbits(rows[c], axis=1)[:, :width].astype(bool) for c in range(33, 127)}


def outlines_of(path):
    """The height of its figures at a size of 100; None when it has none."""
    font = ImageFont.truetype(str(path), 100)
    masks = [font.getmask(figure) for figure in FIGURES]
    _, top, _, bottom = font.getbbox("8")
    return bottom - top if len({bytes(mask) for mask in masks}) == 10 and all(mask.getbbox() for mask in masks) else None


def load(path):
    try:
        return path, (dots_of if path.suffix == ".gz" else outlines_of)(path)
    except (KeyError, OSError, ValueError):
        return path, None


def typefaces(folder):
    for name in ["fonts-" + name for name in OUTLINES] + DOTS:
        packages.unpack(name, folder, folder / name, "*.ttf", "*.otf", "*.psf.gz", "*.pcf.gz")
    paths = [path for kind in ("*.?tf", "*.psf.gz", "*.pcf.gz") for path in sorted(folder.rglob(kind))
             if not any(word in path.name.lower() for word in NO_FIGURES)]
    with ProcessPoolExecutor() as pool:
        found = [face for face in pool.map(load, paths, chunksize=16) if face[1] is not None]
    looks, kinds = set(), ([], [])
    for path, face in found:
        look = b"".join(face[figure].tobytes() for figure in FIGURES) if isinstance(face, dict) else path
        if look not in looks and (not isinstance(face, dict) or face["8"].any()):
            looks.add(look)
            kinds[isinstance(face, dict)].append((path, face))
    return kinds


# ---- pages ----

def number(chance):
    """Amounts most of all, then dates, times, and numbers of all kinds."""
    n = lambda end: int(chance.integers(end))
    return [lambda: f"{n(10 ** (1 + n(3)))}.{n(100):02}"] * 8 + [
        lambda: f"{n(10)},{n(1000):03}.{n(100):02}", lambda: f"{n(100)},{n(100):02}", lambda: f"{n(29):02}/{n(13):02}/{1990 + n(40)}",
        lambda: f"{n(29):02}.{n(13):02}.{n(100):02}", lambda: f"{n(24):02}:{n(60):02}", lambda: str(n(10 ** (3 + n(10)))),
        lambda: f"{n(1000):03}-{n(10 ** 6):06}", lambda: f"{n(100)}%", lambda: str(n(1000))]


def text(chance, length):
    line = ""
    while True:
        word = str(chance.choice(number(chance))()) if chance.random() < .7 else str(chance.choice(WORDS))
        if chance.random() < .12:
            word = str(chance.choice(["RM", "$", "(", "#", "x", "-", "*"])) + word
        if len(line) + len(word) >= length:
            return line
        line += " " * int(chance.choice([1, 1, 1, 2, 4])) + word


def set_in_dots(chance, cells, height, stretch, sheet):
    rows = numpy.flatnonzero(cells["8"].any(1))
    down = height / (rows[-1] + 1 - rows[0])
    across = down * stretch
    cells = {**cells, " ": numpy.zeros_like(cells["8"])}
    if chance.random() < .15:  # a stroke through the zero
        inside = numpy.argwhere(cells["0"])
        (top, left), (bottom, right) = inside.min(0), inside.max(0)
        cells["0"] = cells["0"].copy()
        for y in range(top + 2, bottom - 1):
            cells["0"][y, left + 1 + round((right - left - 2) * (bottom - 2 - y) / max(1, bottom - top - 4))] = True
    high, wide = cells["8"].shape
    signs = []
    for y in numpy.arange(height, sheet.shape[0] - high * down - height, height * chance.uniform(1.5, 2.3)):
        line = text(chance, int((sheet.shape[1] - 2 * height) / (wide * across)))
        for i, sign in enumerate(line):
            dots = numpy.argwhere(cells.get(sign, cells[" "]))
            if len(dots):
                x = height + i * wide * across
                (top, left), (bottom, right) = dots.min(0), dots.max(0) + 1
                signs.append((sign, x + left * across, y + top * down, x + right * across, y + bottom * down))
                for row, column in dots:
                    sheet[int(y + row * down):int(y + (row + 1) * down), int(x + column * across):int(x + (column + 1) * across)] = 1
    return signs


def set_in_outlines(chance, path, size, height, stretch, sheet):
    font = ImageFont.truetype(str(path), max(8, round(100 * height / size)))
    picture = Image.new("L", (int(sheet.shape[1] / stretch), sheet.shape[0]))
    pen, signs = ImageDraw.Draw(picture), []
    apart = 0 if chance.random() < .8 else chance.uniform(-.04, .12) * height
    for y in numpy.arange(height, sheet.shape[0] - 3 * height, height * chance.uniform(1.6, 2.4)):
        x = height
        for sign in text(chance, int((picture.width - 2 * height) / (font.getlength("0") + apart))):
            if sign != " ":
                pen.text((x, y), sign, 255, font)
                left, top, right, bottom = font.getbbox(sign)
                signs.append((sign, (x + left) * stretch, y + top, (x + right) * stretch, y + bottom))
            x += font.getlength(sign) + apart
    sheet[:] = numpy.asarray(picture.resize(sheet.shape[::-1], Image.BILINEAR)) / 255
    return signs


def rule(chance, signs, height, sheet):
    """Lines below some rows, as in tables; answers for each sign where its line ends, or 0."""
    ends = {}
    for bottom in sorted({sign[4] for sign in signs if sign[0] in FIGURES}):
        if not any(abs(bottom - other) < height for other in ends):
            top = int(bottom + height * chance.uniform(.08, .4))
            ends[bottom] = int(top + max(1, height * chance.uniform(.04, .14))) if chance.random() < .6 else 0
            sheet[top:ends[bottom], int(height * chance.uniform(0, 9)):] = 1
    return numpy.array([next((end for bottom, end in ends.items() if abs(bottom - sign[4]) < height / 2), 0) for sign in signs])


def spots(chance, shape, size, low, high):
    """Something that changes slowly over the sheet."""
    coarse = chance.uniform(low, high, [int(n / size) + 2 for n in shape])
    return zoom(coarse, [n / c for n, c in zip(shape, coarse.shape)], order=1)[:shape[0], :shape[1]]


def printed(chance, sheet, height):
    """Heat or ink spreads, fades and leaves gaps. From 0, paper, to 1."""
    ink = gaussian_filter(sheet, height * chance.uniform(.01, .055))
    if chance.random() < .3:
        ink += spots(chance, ink.shape, height * .12, -.35, .35) * chance.uniform(.1, 1) * (ink > .05)
    ink = 1 / (1 + numpy.exp(chance.uniform(4, 14) * (chance.uniform(.25, .65) - ink)))
    ink -= ink.min()
    ink /= max(.3, ink.max())
    if chance.random() < .25:  # some rows of the head are weak
        rows = numpy.sin(numpy.arange(len(ink)) * 2 * numpy.pi * chance.uniform(5, 12) / height) > .3
        ink *= (1 - chance.uniform(0, .5) * rows)[:, None]
    return ink * spots(chance, ink.shape, 300, .4, 1) if chance.random() < .3 else ink


def scanned(chance, ink, height):
    ink = gaussian_filter(ink, height * chance.uniform(0, .075))
    paper = chance.uniform(.75, 1)
    grey = paper * (1 - chance.uniform(.35, .97) * ink) + chance.normal(0, chance.choice([0, .01, .02, .05]), ink.shape)
    way = chance.random()
    if way < .2:
        return 255. * (grey > paper * chance.uniform(.5, .8))
    picture = Image.fromarray((255 * grey.clip(0, 1)).astype(numpy.uint8))
    if way < .65:
        file = io.BytesIO()
        picture.save(file, "JPEG", quality=int(chance.integers(25, 95)))
        picture = Image.open(file)
    return numpy.asarray(picture, float)


def looks(page, boxes):
    """What the network sees in each box, from 0 for paper to 1; the means of its parts."""
    sums = numpy.pad(page.cumsum(0).cumsum(1), ((1, 0), (1, 0)))
    left, top, right, bottom = boxes.T
    high, wide = (bottom - top) / (ROWS - 2 * RIM), numpy.maximum(right - left, NARROWEST * (bottom - top)) / (COLUMNS - 2 * RIM)
    x = ((left + right) / 2 - wide * COLUMNS / 2)[:, None] + wide[:, None] * numpy.arange(COLUMNS + 1)
    y = (top - high * RIM)[:, None] + high[:, None] * numpy.arange(ROWS + 1)
    x, y = x.clip(0, page.shape[1] - 1e-6), y.clip(0, page.shape[0] - 1e-6)
    column, row = x.astype(int)[:, None, :], y.astype(int)[:, :, None]
    right, below = x[:, None, :] - column, y[:, :, None] - row
    corner = ((sums[row, column] * (1 - right) + sums[row, column + 1] * right) * (1 - below) +
              (sums[row + 1, column] * (1 - right) + sums[row + 1, column + 1] * right) * below)
    means = numpy.diff(numpy.diff(corner, axis=1), axis=2)
    means /= numpy.maximum(numpy.diff(y)[:, :, None] * numpy.diff(x)[:, None, :], 1e-9)
    ordered = numpy.sort(means.reshape(len(boxes), -1), 1)
    ink, paper = ordered[:, ROWS * COLUMNS // 20, None, None], ordered[:, ROWS * COLUMNS * 9 // 10, None, None]
    return ((paper - means) / numpy.maximum(1, paper - ink)).clip(0, 1)


def examples_of_page(job):
    """What the network sees of the signs of one page, and which figure each is."""
    seed, faces = job
    chance = numpy.random.default_rng(seed)
    height = LARGER * numpy.exp(chance.uniform(numpy.log(10), numpy.log(34)))
    stretch = chance.choice([1, chance.normal(1, .15), chance.normal(1.7, .15)], p=[.3, .58, .12])
    sheet = numpy.zeros((int(min(1000 * LARGER, 50 * height)) // LARGER * LARGER, 800 * LARGER), numpy.float32)
    path, face = faces[chance.integers(len(faces))]
    signs = (set_in_dots(chance, face, height, stretch, sheet) if isinstance(face, dict) else
             set_in_outlines(chance, path, face, height, stretch, sheet))
    signs = [sign for sign in signs if sign[0] not in LIKE_FIGURES]
    if len(signs) < 2:
        return None
    ruled = rule(chance, signs, height, sheet) / LARGER if chance.random() < .3 else numpy.zeros(len(signs))
    ink = printed(chance, sheet, height).reshape(-1, LARGER, sheet.shape[1] // LARGER, LARGER).mean((1, 3))
    page = scanned(chance, ink, height / LARGER)

    kinds = numpy.array([FIGURES.find(sign[0]) % (NO_FIGURE + 1) for sign in signs])
    boxes = numpy.array([sign[1:] for sign in signs]) / LARGER
    boxes += chance.normal(0, .035, boxes.shape) * (boxes[:, 3:] - boxes[:, 1:2])
    # What takes in only a part of a figure, or more than it, is none.
    lot, first = chance.random(len(kinds)), chance.random(len(kinds)) < .5
    wide, high = boxes[:, 2] - boxes[:, 0], boxes[:, 3] - boxes[:, 1]
    part, more = chance.uniform(.35, .6, len(kinds)), chance.uniform(.2, 1.1, len(kinds))
    isHalf, isPair, isBetween = (lot < .04) & (kinds != 1), lot > .96, (lot > .92) & (lot < .96)
    isHigh, hasRule = (lot > .88) & (lot < .92), (ruled > 0) & (lot > .4) & (lot < .7)
    boxes[isHalf & first, 2] -= (part * wide)[isHalf & first]
    boxes[isHalf & ~first, 0] += (part * wide)[isHalf & ~first]
    boxes[isPair, 2] += ((.4 + .6 * more) * wide)[isPair]
    boxes[isBetween] += (numpy.where(first, part, -part) * wide)[isBetween, None] * [1, 0, 1, 0]
    boxes[isHigh & first, 1] -= (more * high)[isHigh & first]
    boxes[isHigh & ~first, 3] += (more * high)[isHigh & ~first]
    boxes[hasRule, 3] = ruled[hasRule]
    kinds[isHalf | isPair | isBetween | isHigh | hasRule] = NO_FIGURE
    sound = (boxes[:, 2] - boxes[:, 0] > 1.5) & (boxes[:, 3] - boxes[:, 1] > 5)
    return (255 * looks(page, boxes[sound])).astype(numpy.uint8), kinds[sound]


def examples(faces, seeds):
    with ProcessPoolExecutor() as pool:
        pages = [page for page in pool.map(examples_of_page, [(seed, faces) for seed in seeds], chunksize=8) if page]
    return [torch.from_numpy(numpy.concatenate(part)) for part in zip(*pages)]


# ---- the network ----

class Network(torch.nn.Module):
    def __init__(self):
        super().__init__()
        self.layers = torch.nn.ModuleList([torch.nn.Conv2d(1, 16, 3), torch.nn.Conv2d(16, 32, 3), torch.nn.Linear(480, 48),
                                           torch.nn.Linear(48, NO_FIGURE + 1)])

    def forward(self, looks, dropped=0.):
        seen = functional.pad((2 * looks - 1).clamp(-1, 1)[:, None], (1, 1, 1, 1), value=-1.)
        for layer in self.layers[:2]:
            seen = torch.tanh(functional.max_pool2d(layer(seen), 2))
        # Place by place, as they lie in memory there.
        seen = torch.tanh(self.layers[2](functional.dropout(seen.permute(0, 2, 3, 1).flatten(1), dropped)))
        return self.layers[3](functional.dropout(seen, dropped))


def right(network, looks, kinds):
    with torch.no_grad():
        answers = torch.cat([network(part / 255.).argmax(1) for part in looks.split(4096)])
    isFigure = kinds != NO_FIGURE
    return [float((answers == kinds)[which].float().mean()) for which in (isFigure, ~isFigure)]


def learn(looks, kinds, test):
    steps, batch = 5 * len(kinds) // 256, 256
    network = Network()
    way = torch.optim.AdamW(network.parameters(), weight_decay=.01)
    pace = torch.optim.lr_scheduler.OneCycleLR(way, .006, steps)
    for step in range(1, steps + 1):
        chosen = torch.randint(len(kinds), (batch,))
        seen = looks[chosen] / 255. * (1 + .12 * torch.randn(batch, 1, 1))
        seen += torch.randn_like(seen) * torch.rand(batch, 1, 1) * .09
        loss = functional.cross_entropy(network(seen, .1), kinds[chosen])
        way.zero_grad()
        loss.backward()
        way.step()
        pace.step()
        if step % 2000 == 0 or step == steps:
            print(f"{step} of {steps}: right of figures and of others", *(f"{part:.4f}" for part in right(network, *test)), flush=True)
    return network


def known():
    """The network that stands there."""
    network = Network()
    units = iter(re.findall(r'{(.+), "(.+)"}', TARGET.read_text()))
    with torch.no_grad():
        for layer in network.layers:
            rows = [float(scale) * numpy.frombuffer(bytes.fromhex(weights), numpy.int8) for scale, weights in islice(units, len(layer.bias))]
            rows = torch.from_numpy(numpy.stack(rows))
            weights = rows[:, :-1]
            if layer.weight.dim() == 4:
                weights = weights.unflatten(1, (3, 3, -1)).permute(0, 3, 1, 2)
            layer.weight.copy_(weights)
            layer.bias.copy_(rows[:, -1])
    return network


def write(network):
    """A line for each unit: its scale, and its weights as bytes from -127 to 127, the last for 1."""
    lines = ["// Made by bench/printed_figures.py."]
    for layer in network.layers:
        weights = layer.weight.detach()
        if weights.dim() == 4:
            weights = weights.permute(0, 2, 3, 1).flatten(1)
        for unit in torch.cat([weights, layer.bias.detach()[:, None]], 1).numpy():
            scale = abs(unit).max() / 127
            lines.append('{%.9g, "%s"},' % (scale, numpy.rint(unit / scale).astype(numpy.int8).tobytes().hex()))
    TARGET.write_text("\n".join(lines) + "\n")


def main(folder):
    outlines, dots = typefaces(folder)
    print(len(outlines), "typefaces in outlines,", len(dots), "in dots", flush=True)

    def chosen(isTest):
        kinds = [[face for i, face in enumerate(kind) if (i % 5 == 0) == isTest] for kind in (outlines, dots)]
        return kinds[0] + kinds[1] * round(len(kinds[0]) / len(kinds[1]))

    test = examples(chosen(True), range(PAGES, PAGES + 150))
    torch.manual_seed(1)
    network = learn(*examples(chosen(False), range(PAGES)), test)
    new, old = (sum(right(each, *test)) / 2 for each in (network, known()))
    print(f"right on average {new:.4f}, of the network that stands there {old:.4f}")
    if new < old:
        sys.exit("It stays.")
    write(network)


if __name__ == "__main__":
    if len(sys.argv) != 2:
        sys.exit(__doc__)
    main(Path(sys.argv[1]).resolve())
