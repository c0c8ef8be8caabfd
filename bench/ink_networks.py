"""What the teachers of small networks share: typefaces, print good and bad, and the network of Modules/Reading/shapes/ink_network.cpp.

A teacher draws pages of signs, tells what stands in which box, and hands both to teach().
"""
import copy
import gzip
import io
import os
import re
import struct
import sys
import tempfile
from concurrent.futures import ProcessPoolExecutor
from itertools import islice
from pathlib import Path

import numpy
import torch
from PIL import Image, ImageFont
from PIL.PcfFontFile import PcfFontFile
from scipy.ndimage import gaussian_filter, zoom
from torch import distributed
from torch.multiprocessing import start_processes
from torch.nn import functional
from torch.nn.parallel import DistributedDataParallel

import packages

OUTLINES = """3270 adf-accanthis adf-baskervald adf-berenis adf-gillius adf-ikarius adf-irianis adf-libris adf-mekanus adf-romande adf-switzera
adf-tribun adf-universalis adf-verana anonymous-pro arapey arkpandora averia-serif-gwf b612 bebas-neue cabin cantarell cardo
century-catalogue comfortaa courier-prime crosextra-caladea crosextra-carlito dejavu-extra dosis ebgaramond fanwood firacode
freefont-ttf gfs-artemisia gfs-neohellenic gnutypewriter go goudybookletter hack hermit inconsolata inter jetbrains-mono
johnsmith-induni junicode karla karmilla lato league-spartan liberation2 lindenhill linex linuxlibertine lmodern monofur monoid
mononoki ocr-a ocr-b oldstandard open-sans opendin oxygen paratype play prociono quattrocento quicksand roboto-slab roboto-unhinted
sil-andika sil-andikanewbasic sil-charis sora stix texgyre tiresias tlwg-garuda-ttf tlwg-kinnari-ttf tlwg-laksaman-ttf tlwg-loma-ttf
tlwg-norasi-ttf tlwg-umpush-ttf tlwg-waree-ttf urw-base35 vollkorn wine yrsa-rasa""".split()
WEB = """abhaya-libre afacad albert-sans alegreya almarai amiri anton antonio archivo archivo-black arimo asap assistant atkinson-hyperlegible
atkinson-hyperlegible-next azeret-mono bai-jamjuree barlow barlow-condensed barlow-semi-condensed be-vietnam-pro besley
big-shoulders-display bitter blinker bodoni-moda bricolage-grotesque cairo cambo chakra-petch chivo-mono comic-neue cormorant
cormorant-garamond crimson-pro crimson-text darker-grotesque dm-mono dm-sans dm-serif-display dm-serif-text domine epilogue exo exo-2
fauna-one figtree fira-sans fragment-mono frank-ruhl-libre fraunces fredoka funnel-display funnel-sans fustat gabarito geist geist-mono
geologica hanken-grotesk heebo hind host-grotesk ibm-plex-mono ibm-plex-sans ibm-plex-serif inria-serif instrument-sans instrument-serif
inter-tight josefin-sans jost jura kanit league-gothic lexend lexend-deca libre-baskerville libre-caslon-text libre-franklin literata
lora manrope martian-mono maven-pro merriweather merriweather-sans montserrat montserrat-alternates mulish national-park newsreader
noto-sans noto-serif nunito nunito-sans onest open-sans-condensed oswald outfit overpass overpass-mono oxanium parkinsans
playfair-display plus-jakarta-sans poppins prompt pt-mono pt-sans pt-sans-narrow pt-serif public-sans questrial rajdhani raleway
readex-pro red-hat-display red-hat-text rethink-sans righteous roboto-condensed roboto-flex roboto-serif rubik russo-one saira sarabun
scheherazade-new schibsted-grotesk sen share-tech-mono sn-pro sorts-mill-goudy source-code-pro source-sans-3 source-sans-pro
source-serif-4 source-serif-pro space-grotesk space-mono spectral spline-sans syne tajawal teko tenor-sans titillium-web ubuntu urbanist
varela-round vazirmatn work-sans young-serif zilla-slab""".split()  # of @expo-google-fonts
DOTS = ["console-setup-linux", "xfonts-base", "xfonts-75dpi", "xfonts-100dpi", "xfonts-terminus"]
NO_FIGURES = ["symb", "dings", "d050", "math", "initial", "ornament", "arabic", "hebrew", "greek", "ethiop", "jis", "gb", "han", "ksc",
              "olgl", "curs", "micro", "nil2"]
FIGURES = "0123456789"
COLUMNS, ROWS, RIM, NARROWEST = 16, 24, 2, .5  # as in ink_network.cpp
ROUNDS = 16  # over all that it learns from
LARGER = 3  # pages are drawn at this size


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


def load_typeface(path):
    try:
        return path, (dots_of if path.suffix == ".gz" else outlines_of)(path)
    except (KeyError, OSError, ValueError):
        return path, None


def typefaces(folder, web=()):
    for name in web:
        packages.unpack_npm("@expo-google-fonts/" + name, folder / ("web-" + name), "*.ttf")
    for name in ["fonts-" + name for name in OUTLINES] + DOTS:
        packages.unpack(name, folder, folder / name, "*.ttf", "*.otf", "*.psf.gz", "*.pcf.gz")
    paths = [path for kind in ("*.?tf", "*.psf.gz", "*.pcf.gz") for path in sorted(folder.rglob(kind))
             if not any(word in path.name.lower() for word in NO_FIGURES)]
    with ProcessPoolExecutor() as pool:
        found = [face for face in pool.map(load_typeface, paths, chunksize=16) if face[1] is not None]
    looks, kinds = set(), ([], [])
    for path, face in found:
        look = b"".join(face[figure].tobytes() for figure in FIGURES) if isinstance(face, dict) else path
        if look not in looks and (not isinstance(face, dict) or face["8"].any()):
            looks.add(look)
            kinds[isinstance(face, dict)].append((path, face))
    return kinds


# ---- pages ----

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


def around(boxes):
    """The windows that show each box with a rim: left, top, width, height."""
    left, top, right, bottom = boxes.T
    high, wide = bottom - top, numpy.maximum(right - left, NARROWEST * (bottom - top)) * COLUMNS / (COLUMNS - 2 * RIM)
    return numpy.stack([(left + right - wide) / 2, top - high * RIM / (ROWS - 2 * RIM), wide, high * ROWS / (ROWS - 2 * RIM)], 1)


def means(sums, windows):
    """Of the parts of each window."""
    left, top, wide, high = windows.T[:, :, None]
    x = (left + wide * numpy.arange(COLUMNS + 1) / COLUMNS).clip(0, sums.shape[1] - 1 - 1e-6)
    y = (top + high * numpy.arange(ROWS + 1) / ROWS).clip(0, sums.shape[0] - 1 - 1e-6)
    column, row = x.astype(int)[:, None, :], y.astype(int)[:, :, None]
    right, below = x[:, None, :] - column, y[:, :, None] - row
    corner = ((sums[row, column] * (1 - right) + sums[row, column + 1] * right) * (1 - below) +
              (sums[row + 1, column] * (1 - right) + sums[row + 1, column + 1] * right) * below)
    return numpy.diff(numpy.diff(corner, axis=1), axis=2) / numpy.maximum(numpy.diff(y)[:, :, None] * numpy.diff(x)[:, None, :], 1e-9)


def looks(page, *windows):
    """What the network sees in each place, from 0 for paper to 1. The ink of the first window is black in all of them."""
    sums = numpy.pad(page.cumsum(0).cumsum(1), ((1, 0), (1, 0)))
    seen = numpy.stack([means(sums, each) for each in windows], 1)
    ordered = numpy.sort(seen[:, 0].reshape(len(seen), -1), 1)
    ink, paper = ordered[:, ROWS * COLUMNS // 20, None, None, None], ordered[:, ROWS * COLUMNS * 9 // 10, None, None, None]
    return (255 * ((paper - seen) / numpy.maximum(1, paper - ink)).clip(0, 1)).astype(numpy.uint8)


# ---- the network ----

class Network(torch.nn.Module):
    def __init__(self, windows, forms, kinds):
        super().__init__()
        self.layers = torch.nn.ModuleList([torch.nn.Conv2d(windows, 16, 3), torch.nn.Conv2d(16, 32, 3), torch.nn.Linear(480, forms),
                                           torch.nn.Linear(forms, kinds)])

    def forward(self, looks, dropped=0.):
        seen = functional.pad((2 * looks - 1).clamp(-1, 1), (1, 1, 1, 1), value=-1.)
        for layer in self.layers[:2]:
            seen = torch.tanh(functional.max_pool2d(layer(seen), 2))
        # Place by place, as they lie in memory there.
        seen = torch.tanh(self.layers[2](functional.dropout(seen.permute(0, 2, 3, 1).flatten(1), dropped)))
        return self.layers[3](functional.dropout(seen, dropped))


def right(network, looks, kinds):
    """Of what it knows, and of the last kind, which is everything else."""
    with torch.no_grad():
        answers = torch.cat([network(part / 255.).argmax(1) for part in looks.split(4096)])
    isOther = kinds == network.layers[-1].out_features - 1
    return [float((answers == kinds)[which].float().mean()) for which in (~isOther, isOther)]


def learn_with_others(rank, workers, meeting, network, looks, kinds, test):
    """One of several processes, which agree on every step."""
    torch.set_num_threads(1)
    torch.manual_seed(rank)
    distributed.init_process_group("gloo", init_method=f"file://{meeting}", rank=rank, world_size=workers)
    own = copy.deepcopy(network)
    common, batch = DistributedDataParallel(own), 512 // workers
    steps = ROUNDS * len(kinds) // (batch * workers)
    way = torch.optim.AdamW(own.parameters(), weight_decay=.01)
    pace = torch.optim.lr_scheduler.OneCycleLR(way, .006, steps)
    for step in range(1, steps + 1):
        chosen = torch.randint(len(kinds), (batch,))
        seen = looks[chosen] / 255. * (1 + .12 * torch.randn(batch, 1, 1, 1))
        seen += torch.randn_like(seen) * torch.rand(batch, 1, 1, 1) * .09
        loss = functional.cross_entropy(common(seen, .1), kinds[chosen])
        way.zero_grad()
        loss.backward()
        way.step()
        pace.step()
        if rank == 0 and (step % 2000 == 0 or step == steps):
            print(f"{step} of {steps}: right of what it knows and of others", *(f"{part:.4f}" for part in right(own, *test)), flush=True)
    if rank == 0:
        network.load_state_dict(own.state_dict())


def learn(network, looks, kinds, test):
    workers = min(8, os.cpu_count())
    os.environ["OPENBLAS_NUM_THREADS"] = "1"  # in each of them: they share the cores
    network.share_memory()
    with tempfile.TemporaryDirectory() as folder:
        start_processes(learn_with_others, (workers, Path(folder, "meeting"), network, looks, kinds, test), workers, start_method="spawn")


def load_weights(network, target):
    """The weights that stand there; False when there are none, or those of another network."""
    units = re.findall(r'{(.+), "(.+)"}', target.read_text()) if target.exists() else []
    if [len(weights) // 2 for _, weights in units] != [layer.weight[0].numel() + 1 for layer in network.layers for _ in layer.bias]:
        return False
    units = iter(units)
    with torch.no_grad():
        for layer in network.layers:
            rows = [float(scale) * numpy.frombuffer(bytes.fromhex(weights), numpy.int8) for scale, weights in islice(units, len(layer.bias))]
            rows = torch.from_numpy(numpy.stack(rows))
            weights = rows[:, :-1]
            if layer.weight.dim() == 4:
                weights = weights.unflatten(1, (3, 3, -1)).permute(0, 3, 1, 2)
            layer.weight.copy_(weights)
            layer.bias.copy_(rows[:, -1])
    return True


def write(network, target):
    """A line for each unit: its scale, and its weights as bytes from -127 to 127, the last for 1."""
    lines = [f"// Made by bench/{Path(sys.argv[0]).name}."]
    for layer in network.layers:
        weights = layer.weight.detach()
        if weights.dim() == 4:
            weights = weights.permute(0, 2, 3, 1).flatten(1)
        for unit in torch.cat([weights, layer.bias.detach()[:, None]], 1).numpy():
            scale = abs(unit).max() / 127
            lines.append('{%.9g, "%s"},' % (scale, numpy.rint(unit / scale).astype(numpy.int8).tobytes().hex()))
    target.write_text("\n".join(lines) + "\n")


def examples(of_page, faces, seeds):
    with ProcessPoolExecutor() as pool:
        pages = [page for page in pool.map(of_page, [(seed, faces) for seed in seeds], chunksize=8) if page]
    return [torch.from_numpy(numpy.concatenate(part)) for part in zip(*pages)]


def teach(of_page, learnt, kept, pages, forms, kinds, target):
    """of_page((seed, faces)) answers the looks of a page's signs and the kind of each. Typefaces that are kept are for the test."""
    test = examples(of_page, kept, range(pages, pages + 150))
    torch.manual_seed(1)
    new, old = (Network(test[0].shape[1], forms, kinds) for _ in range(2))
    learn(new, *examples(of_page, learnt, range(pages)), test)
    score = sum(right(new, *test)) / 2
    print(f"right on average {score:.4f}")
    if load_weights(old, target):
        print(f"the network that stands there {sum(right(old, *test)) / 2:.4f}")
        if score < sum(right(old, *test)) / 2:
            sys.exit("It stays.")
    write(new, target)
