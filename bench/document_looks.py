#!/usr/bin/env python3
"""document_looks.py BIN PAGE.png...: how far a document looks like the page it was made of, and whether all of it is seen.

Each page lies beside the PDF file that was scanned, PAGE.pdf, as those of paper_pages.py do. BIN/recognize writes it as a
document (--format rtf, doc or html), LibreOffice sets that, and its words are compared with those of the PDF file: their
places and their fonts. Prints a line for each page, and the sums. --keep FOLDER holds what was written, to look at.

With --seen the document is drawn by the program that its users have (LibreOffice for rtf, doc and xls, chromium for html,
poppler for pdf), the drawn sheets are read again, and every word that the file holds and nobody can see there is named,
with what became of it.
Needs the packages libreoffice-writer-nogui, fonts-liberation and poppler-utils; for html chromium, for xls libreoffice-calc.
"""
import argparse
import html
import re
import subprocess
import sys
import tempfile
import xml.etree.ElementTree as ET
from collections import Counter, defaultdict
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

PROCESSES = 3
BOLD = re.compile(r"bold|black|heavy|demi|medi\b|bx\d|^cmb|libertinetb", re.I)
ITALIC = re.compile(r"ital|obli|slant|cmti|cmsl|sfsl|sfti|libertineti|(?<=\w)-it\b", re.I)
FIXED = re.compile(r"mono|courier|cmtt|sftt|typewriter|inconsolata|cousine", re.I)
SANS = re.compile(r"sans|arial|helvet|heros|lato|carlito|cabin|roboto(?!-slab)|inter|gillius|biolinum|cmss|gothic|open", re.I)


class Word:
    def __init__(self, page, top, left, size, font):
        self.page, self.top, self.left, self.size = page, top, left, size
        name = font.split("+")[-1]
        self.bold, self.italic = bool(BOLD.search(name)), bool(ITALIC.search(name))
        self.kind = "fixed" if FIXED.search(name) else "sans" if SANS.search(name) else "serif"


def read(pdf):
    """Number of sheets, the end of the last line in sheets from the top, and the words by their text."""
    xml = subprocess.run(["pdftohtml", "-zoom", "4", "-xml", "-i", "-stdout", "-fontfullname", "-nodrm", pdf],
                         capture_output=True, check=True).stdout
    xml = re.sub(rb"<outline>.*</outline>|</?[abi]\b[^>]*>|[\x00-\x08\x0b-\x1f]", b"", xml, flags=re.S)
    words, fonts, end, pages = defaultdict(list), {}, 0, 0
    for page in ET.fromstring(xml).iter("page"):
        height, width = float(page.get("height")), float(page.get("width"))
        for font in page.iter("fontspec"):
            fonts[font.get("id")] = float(font.get("size")), font.get("family")
        for text in page.iter("text"):
            top, left = float(text.get("top")), float(text.get("left"))
            content = "".join(text.itertext())
            if not content.strip(" ._-"):
                continue
            bottom = top + float(text.get("height"))
            end = max(end, pages + bottom / height)
            for word in re.finditer(r"\w[\w'’]+", content):
                place = left + float(text.get("width")) * word.start() / len(content)
                words[word.group().lower()].append(Word(pages, bottom / height, place / width, *fonts[text.get("font")]))
        pages += 1
    return pages, end, words


def compare(name, truth, document):
    _, true_end, printed = read(truth)
    pages, end, written = read(document)
    counts = defaultdict(int)
    for text, there in printed.items():
        here = written.get(text, [])
        if len(here) != len(there):
            continue
        for a, b in zip(sorted(there, key=lambda w: (w.top, w.left)), sorted(here, key=lambda w: (w.page, w.top, w.left))):
            counts["words"] += 1
            counts["bold"] += a.bold == b.bold
            counts["bold there"] += a.bold
            counts["bold kept"] += a.bold and b.bold
            counts["italic"] += a.italic == b.italic
            counts["typeface"] += a.kind == b.kind
            counts["size"] += abs(a.size - b.size) <= a.size / 10 + 0.5
            counts["place"] += b.page == 0 and abs(a.top - b.top) < 0.02 and abs(a.left - b.left) < 0.04
    return {"name": name, "sheets": pages, "end": end, "true end": true_end, **counts}


def write(program, page, folder, ending):
    document = folder / f"{page.stem}.{ending}"
    done = subprocess.run([program, page, document], capture_output=True, text=True, timeout=300)
    if done.returncode:
        print(f"{page.stem}: {done.stderr.strip()}", file=sys.stderr)


def render(folder, ending):
    files = [str(file) for file in sorted(folder.glob(f"*.{ending}"))]
    reader = ["--infilter=HTML (StarWriter)"] if ending == "html" else []
    subprocess.run(["soffice", f"-env:UserInstallation=file://{folder}/profile", "--headless", *reader, "--convert-to", "pdf",
                    "--outdir", str(folder), *files], capture_output=True, timeout=900, check=True)


def render_in_browser(folder):
    """On one long sheet: a browser breaks no pages."""
    for file in sorted(folder.glob("*.html")):
        sheet = "<style>@page { size: 900pt 3000pt; margin: 0 }</style></head>"
        copy = folder / f"{file.stem}.page.html"
        copy.write_text(file.read_text().replace("</head>", sheet, 1))
        subprocess.run(["chromium", "--headless", "--no-sandbox", "--disable-gpu", "--no-pdf-header-footer",
                        f"--print-to-pdf={file.with_suffix('.pdf')}", copy.as_uri()], capture_output=True, timeout=120)
        copy.unlink()


# ---- whether all words are seen ----

def words_in(text):
    return Counter(word.lower() for word in re.findall(r"\w+", text) if len(word) > 1 or word.isdigit())


def text_of(program, page, folder):
    written = folder / f"{page.stem}.words.txt"
    subprocess.run([program, page, written], capture_output=True, timeout=300)
    return written.read_text() if written.exists() else ""


def drawn_words(pdf):
    """The words of the drawn sheets with their places, in points, and the sheets' sizes."""
    found, sheets = [], []
    for line in subprocess.run(["pdftotext", "-bbox", pdf, "-"], capture_output=True, text=True).stdout.split("\n"):
        numbers = [float(number) for number in re.findall(r'"([-\d.]+)"', line)]
        if "<page" in line:
            sheets.append(numbers)
        elif "<word" in line:
            found.append((len(sheets) - 1, numbers, html.unescape(re.sub("<.*?>", "", line)).strip().lower()))
    return found, sheets


def fate(word, words, sheets):
    """What became of a word that was not read."""
    places = [(sheet, box) for sheet, box, text in words if word in re.findall(r"\w+", text)]
    if not places:
        return "broken or left out"
    sheet, (left, top, right, bottom) = places[0]
    if left < 0 or top < 0 or right > sheets[sheet][0] + 1 or bottom > sheets[sheet][1] + 1:
        return "off the sheet"
    for other, box, text in words:
        width, height = min(right, box[2]) - max(left, box[0]), min(bottom, box[3]) - max(top, box[1])
        if other == sheet and box != [left, top, right, bottom] and width > 2 and height > (bottom - top) / 3:
            return f"under or over {text}"
    return "covered or misread"


def look_again(program, page, folder, ending):
    """How many words the document holds, and those that are not seen on its drawn sheets."""
    pdf = folder / f"{page.stem}.pdf"
    held = text_of(program, page, folder)
    if not pdf.exists():
        return page.stem, sum(words_in(held).values()), [("everything", "no document")]
    subprocess.run(["pdftoppm", "-r", "300", "-gray", "-png", pdf, folder / f"{page.stem}.sheet"], check=True)
    read = "\n".join(text_of(program, sheet, folder) for sheet in sorted(folder.glob(f"{page.stem}.sheet*.png")))
    words, sheets = drawn_words(pdf)
    missing = words_in(held) - words_in(read)
    return page.stem, sum(words_in(held).values()), [(word, fate(word, words, sheets)) for word in missing.elements()]


def report_seen(results):
    for name, count, missing in results:
        print(f"{name:24}{count:5} words, {len(missing)} unseen" + "".join(f"\n{'':28}{word}: {why}" for word, why in missing))
    count, unseen = sum(count for _, count, _ in results), sum(len(missing) for *_, missing in results)
    print(f"{len(results)} documents: {1 - unseen / max(count, 1):.4f} of {count} words are seen")


def main():
    parser = argparse.ArgumentParser(usage=__doc__)
    parser.add_argument("bin", type=Path)
    parser.add_argument("pages", type=Path, nargs="+")
    parser.add_argument("--format", default="rtf")
    parser.add_argument("--seen", action="store_true")
    parser.add_argument("--keep", type=Path)
    given = parser.parse_args()
    with tempfile.TemporaryDirectory() as temporary:
        folder = (given.keep or Path(temporary)).absolute()
        folder.mkdir(parents=True, exist_ok=True)
        with ThreadPoolExecutor(PROCESSES) as pool:
            list(pool.map(lambda page: write(given.bin / "recognize", page, folder, given.format), given.pages))
            if given.format == "html" and given.seen:
                render_in_browser(folder)
            elif given.format != "pdf":
                render(folder, given.format)
            if given.seen:
                report_seen(list(pool.map(lambda page: look_again(given.bin / "recognize", page, folder, given.format),
                                          given.pages)))
                return
        report([compare(page.stem, page.with_suffix(".pdf"), folder / f"{page.stem}.pdf") for page in given.pages
                if (folder / f"{page.stem}.pdf").exists()])


def report(results):
    shares = ["place", "bold", "italic", "typeface", "size"]
    print(f"{'page':24}{'sheets':>7}{'last line':>10}{'on paper':>9}" + "".join(f"{share:>9}" for share in shares))
    for r in results:
        print(f"{r['name']:24}{r['sheets']:7}{r['end']:10.2f}{r['true end']:9.2f}" +
              "".join(f"{r[share] / max(r.get('words', 0), 1):9.2f}" if r.get("words") else f"{'-':>9}" for share in shares))
    words = sum(r.get("words", 0) for r in results)
    one = sum(r["sheets"] == 1 for r in results)
    near = sum(r["sheets"] == 1 and abs(r["end"] - r["true end"]) <= 0.05 * r["true end"] for r in results)
    print(f"{len(results)} pages: {one} on one sheet, {near} end within 5 per cent of their height; of {words} words " +
          ", ".join(f"{sum(r.get(share, 0) for r in results) / max(words, 1):.3f} {share}" for share in shares) +
          f"; {sum(r.get('bold kept', 0) for r in results)} of {sum(r.get('bold there', 0) for r in results)} bold words")


if __name__ == "__main__":
    main()
