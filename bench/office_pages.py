#!/usr/bin/env python3
"""office_pages.py FOLDER [held]: whether coloured and grey print beside black text is read.

Sets one page for each colour with LibreOffice: black text with a heading, a table's head, single words and a footer in
that colour, on white, on pale tints and on pale grey paper. Each page is drawn as a screen picture and as a scan with blur
and noise, at 150, 200 and 300 dpi, and read by `recognize` and by tesseract. Words that only tesseract reads are lost.
"held" takes the third of the colours that nothing is tuned on, otherwise the others. Pictures and tesseract's words are
kept in the folder; BIN names another folder with programs than build/release/bin.

Needs the packages libreoffice-writer-nogui, poppler-utils, tesseract-ocr, python3-numpy and python3-pil, and Debian's own
python3.
"""
import os
import random
import re
import subprocess
import sys
from collections import Counter
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

import numpy
from PIL import Image, ImageFilter

from paper.usage import wants

PROJECT = Path(__file__).resolve().parent.parent
BIN = Path(os.environ.get("BIN", PROJECT / "build/release/bin"))
COLOURS = """44546a 4472c4 ed7d31 a5a5a5 ffc000 5b9bd5 70ad47 0563c1 954f72
             18a303 0369a3 a33e03 8e03a3 c99c00 c9211e
             333333 555555 666666 777777 888888 999999 aaaaaa""".split()
TINTS = ["ffffff", "deeaf6", "fff2cc", "ffffff", "e2efd9", "fbe4d5"]  # behind headings and heads of tables
PAPERS = [255, 255, 242, 255, 230]
RESOLUTIONS = [150, 200, 300]

WORDS = """account additional agreement amount annual answer application approval archive article average balance because
before budget building business calendar capital carefully centre change chapter charge clients column committee company
complete computer conditions contract copies corner country course customer daily decision delivery department describe
detail development different discount district document during early education effect eleven employee energy engine
evening every example expense experience factory family figure final finance following foreign forward further garden
general government group guarantee harbour health history hospital household however important improve include income
increase industry information insurance interest invoice journey kitchen language later lawyer leather letter library
limited linen machine manager market material meeting member message method minute modern monthly morning mountain
national nearly necessary network normal notice number object office opinion orange order original package paper partner
payment pencil people percent period permanent person picture planning please position possible present price printer
private problem process product program project property protect provide public purchase quality quarter question railway
reading reason receipt record reduce region register regular repair report request research result return revenue safety
sample schedule school season second section security service several signature simple single society special standard
station storage street subject summer supply support system teacher technical telephone through together tomorrow total
traffic training transport travel university usually valley value vehicle village volume warehouse weather website weekly
window winter without working writing yellow yesterday""".split()

HEAD = """<?xml version="1.0" encoding="UTF-8"?>
<office:document xmlns:office="urn:oasis:names:tc:opendocument:xmlns:office:1.0"
 xmlns:style="urn:oasis:names:tc:opendocument:xmlns:style:1.0" xmlns:text="urn:oasis:names:tc:opendocument:xmlns:text:1.0"
 xmlns:table="urn:oasis:names:tc:opendocument:xmlns:table:1.0"
 xmlns:fo="urn:oasis:names:tc:opendocument:xmlns:xsl-fo-compatible:1.0"
 office:version="1.2" office:mimetype="application/vnd.oasis.opendocument.text">"""


def styles(i, colour):
    """Automatic styles of page i."""
    font = ["Liberation Serif", "Carlito", "Liberation Sans"][i % 3]
    tint = TINTS[i % len(TINTS)]

    def paragraph(name, size, ink, more=""):
        return (f'<style:style style:name="{name}{i}" style:family="paragraph"><style:paragraph-properties '
                f'fo:margin-top="0.2cm" fo:margin-bottom="0.2cm" {more}/>'
                f'<style:text-properties fo:color="#{ink}" fo:font-size="{size}pt" fo:font-family="{font}"/></style:style>')

    back = f'fo:background-color="#{tint}"'
    master = f'style:master-page-name="M{i}" '
    return (paragraph("H", 18, colour, back).replace('style:family="paragraph"', master + 'style:family="paragraph"', 1) +
            paragraph("S", 13, colour) + paragraph("B", 11, "000000") + paragraph("T", 10, colour) +
            f'<style:style style:name="C{i}" style:family="table-cell"><style:table-cell-properties {back} '
            f'fo:padding="0.1cm"/></style:style><style:style style:name="W{i}" style:family="text">'
            f'<style:text-properties fo:color="#{colour}"/></style:style>')


def body(i, chance):
    def some(count):
        return [chance.choice(WORDS) for _ in range(count)]

    def prose(count):
        words = some(count)
        for k in chance.sample(range(count), 3):  # single words in colour
            words[k] = f'<text:span text:style-name="W{i}">{words[k]}</text:span>'
        return f'<text:p text:style-name="B{i}">{" ".join(words)}</text:p>'

    def row(kind, cell):
        cells = "".join(f'<table:table-cell {cell}><text:p text:style-name="{kind}{i}">{word}</text:p></table:table-cell>'
                        for word in some(4))
        return f"<table:table-row>{cells}</table:table-row>"

    heading = f'<text:p text:style-name="H{i}">{" ".join(some(4))}</text:p>'
    minor = [f'<text:p text:style-name="S{i}">{" ".join(some(5))}</text:p>' for _ in range(3)]
    table = (f'<table:table><table:table-column table:number-columns-repeated="4"/>' +
             row("T", f'table:style-name="C{i}"') + "".join(row("B", "") for _ in range(4)) + "</table:table>")
    return (heading + prose(60) + minor[0] + prose(70) + prose(50) + table + minor[1] + prose(60) + prose(40) + minor[2] +
            prose(55))


def document(colours):
    chance = random.Random(5)
    all_styles = "".join(styles(i, colour) for i, colour in enumerate(colours))
    masters, feet = "", ""
    for i, colour in enumerate(colours):
        footer = " ".join(chance.choice(WORDS) for _ in range(6))
        masters += (f'<style:master-page style:name="M{i}" style:page-layout-name="L"><style:footer>'
                    f'<text:p text:style-name="F{i}">{footer}</text:p></style:footer></style:master-page>')
        feet += (f'<style:style style:name="F{i}" style:family="paragraph"><style:text-properties fo:color="#{colour}" '
                 f'fo:font-size="9pt"/></style:style>')
    layout = ('<style:page-layout style:name="L"><style:page-layout-properties fo:page-width="21cm" fo:page-height="29.7cm" '
              'fo:margin-top="2cm" fo:margin-bottom="1.5cm" fo:margin-left="2.2cm" fo:margin-right="2cm"/>'
              '<style:footer-style><style:header-footer-properties fo:min-height="0.8cm"/></style:footer-style>'
              '</style:page-layout>')
    text = "".join(body(i, chance) for i in range(len(colours)))
    return (f"{HEAD}<office:automatic-styles>{layout}{feet}{all_styles}</office:automatic-styles>"
            f"<office:master-styles>{masters}</office:master-styles>"
            f"<office:body><office:text>{text}</office:text></office:body></office:document>")


def set_pages(folder):
    pdf = folder / "office.pdf"
    if not pdf.exists():
        (folder / "office.fodt").write_text(document(COLOURS))
        subprocess.run(["soffice", f"-env:UserInstallation=file://{folder.resolve()}/profile", "--headless", "--convert-to",
                        "pdf", "--outdir", folder, folder / "office.fodt"], check=True, stdout=subprocess.DEVNULL)
    return pdf


def draw(pdf, page, resolution, scanned):
    """Every second picture in colour, the others in grey."""
    picture = pdf.parent / f"{page:02}-{COLOURS[page]}-{resolution}-{'scan' if scanned else 'screen'}.png"
    if picture.exists():
        return picture
    drawn = subprocess.run(["pdftoppm", "-r", str(resolution), "-singlefile", "-f", str(page + 1), pdf], check=True,
                           capture_output=True).stdout
    temporary = picture.with_suffix(".ppm")
    temporary.write_bytes(drawn)
    image = Image.open(temporary).convert("L" if (page + resolution // 50) % 2 else "RGB")
    temporary.unlink()
    pixels = numpy.asarray(image, numpy.float32) * (PAPERS[page % len(PAPERS)] / 255)
    if scanned:
        image = Image.fromarray(pixels.astype(numpy.uint8)).filter(ImageFilter.GaussianBlur(resolution / 400))
        noise = numpy.random.default_rng(page).normal(-2, 3.5, pixels.shape)
        pixels = numpy.asarray(image, numpy.float32) + noise
    Image.fromarray(numpy.clip(pixels, 0, 255).astype(numpy.uint8)).save(picture, dpi=(resolution, resolution))
    return picture


def words(text):
    return Counter(re.findall(r"[a-z]{4,}", text.lower()))


def tesseract(picture):
    text = picture.with_suffix(".tesseract.txt")
    if not text.exists():
        subprocess.run(["tesseract", picture, text.with_suffix("")], check=True, stderr=subprocess.DEVNULL,
                       env=os.environ | {"OMP_THREAD_LIMIT": "1"})
    return words(text.read_text())


def recognize(picture):
    text = picture.with_suffix(f".{os.getpid()}.txt")
    subprocess.run([BIN / "recognize", picture, text], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)
    found = text.read_text() if text.exists() else ""
    text.unlink(missing_ok=True)
    return words(found)


def main():
    wants(__doc__, 1)
    folder, held = Path(sys.argv[1]), sys.argv[2:] == ["held"]
    folder.mkdir(parents=True, exist_ok=True)
    pdf = set_pages(folder)
    truths = [words(page) for page in subprocess.check_output(["pdftotext", pdf, "-"], text=True).split("\f")]
    jobs = [(page, resolution, scanned) for page in range(len(COLOURS)) if (page % 3 == 2) == held
            for resolution in RESOLUTIONS for scanned in (False, True)]

    def lost(job):
        picture = draw(pdf, *job)
        truth, theirs, ours = truths[job[0]], tesseract(picture), recognize(picture)
        return picture.stem, truth.total(), (truth - theirs).total(), (truth - ours).total(), (truth & theirs) - ours

    with ThreadPoolExecutor(int(os.environ.get("JOBS", os.cpu_count()))) as pool:
        rows = list(pool.map(lost, jobs))
    for name, _, theirs, ours, missing in rows:
        if missing:
            print(f"{name}: unread by tesseract {theirs}, by us {ours}; only by us: {' '.join(missing.elements())}")
    total, theirs, ours = (sum(row[i] for row in rows) for i in (1, 2, 3))
    print(f"{len(rows)} pictures, {total} words; tesseract does not read {theirs}, we do not read {ours}; "
          f"{sum(row[4].total() for row in rows)} are lost only by us")


main()
