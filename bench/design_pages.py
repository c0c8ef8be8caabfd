#!/usr/bin/env python3
"""design_pages.py: pages from hundreds of designs that nobody here drew: manuals, office papers, forms, web pages, slides.

    design_pages.py make    fetches the packages that paper/designs.txt lists, prints a few pages of each, scans them as offices
                            do, and keeps those whose PDF holds the text in the order in which a person reads it: the sets
                            wild/train and wild/held in $PAPER_PAGES, every third package in the latter

paper_pages.py reads them, read_across.py learns from those to work on. Needs the packages chromium-driver, python3-selenium,
python3-numpy, poppler-utils, libreoffice and npm, and the photographs and texts that paper_pages.py makes. What a package holds
is never run but in the browser, which reaches no network.
"""
import gzip
import os
import re
import subprocess
import sys
import tempfile
import zlib
from concurrent.futures import ProcessPoolExecutor
from pathlib import Path

from packages import unpack
from paper import printed, scan
from paper.reading_order import Page

PAGES = Path(os.environ.get("PAPER_PAGES", "/tmp/pages-paper"))
LIST = Path(__file__).resolve().parent / "paper/designs.txt"
OFFICE = ".odt .ods .odp .fodt .sxw .doc .docx .ppt .pptx .xls .xlsx .abw".split()
PROCESSES = int(os.environ.get("JOBS", 3))
DOCUMENTS, PAGES_READ = 4, 12  # at most, of a package unless the list tells, and of a document
DPI = 150, 200, 200, 150, 200, 300
LANGUAGES = {  # as NAME.lang tells them; English has none
    "": "the of and to is", "german deu": "der die und ist nicht", "french fra": "le les et est des",
    "spanish spa": "el los y es del", "italian ita": "il di che è gli", "portuguese por": "o os e é não",
    "dutch nld": "de het een en niet", "polish pol": "w i się na nie", "swedish swe": "och att det är som",
    "danish dan": "og at det er ikke"}


def packages():
    """(package, documents, kind); a line of the list begins with the kind."""
    for kind, names in (line.split(":") for line in LIST.read_text().splitlines() if line[0] != "#"):
        for package, _, most in (name.partition("=") for name in names.split()):
            yield package, int(most or DOCUMENTS), kind


def quiet(command, **options):
    subprocess.run(command, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL, **options)


def fetch(package, place):
    """Unpacks a Debian package, or one of npm where its name begins with "npm/", into the folder `package`."""
    if package.startswith("npm/"):
        quiet(["npm", "pack", "--silent", package.removeprefix("npm/")], cwd=place, check=True)
        subprocess.run(["tar", "-xzf", next(place.glob("*.tgz"))], cwd=place, check=True)
    else:
        unpack(package, place / "packages", place / "package")


def documents(folder, most):
    """Those with most tables and lists, of each sort half, and of web pages one of each name."""
    found = [file for file in sorted(folder.rglob("*")) if file.is_file() and not file.is_symlink()]
    web = [file for file in found if file.suffix in (".html", ".htm") and 2500 < file.stat().st_size < 150_000]
    web = sorted({file.stem: file for file in web}.values(), key=printed.cells, reverse=True)
    paper = [file for file in found if Path(file.name.removesuffix(".gz")).suffix.lower() in [".pdf", *OFFICE]]
    return web[:most // 2] + paper[:most // 2]


def as_pdf(file, place):
    """Whatever the document is."""
    if file.suffix == ".gz":
        file = place / file.stem
        file.write_bytes(gzip.decompress(file.read_bytes()))
    if file.suffix == ".pdf":
        return file
    target = place / f"{file.stem}.pdf"
    if file.suffix in (".html", ".htm"):
        printed.write(file, target, PAGES)
    else:
        quiet(["soffice", "--headless", f"-env:UserInstallation=file://{place}/office", "--convert-to", "pdf",
               "--outdir", place, file])
    return target


def length(pdf):
    told = subprocess.check_output(["pdfinfo", pdf], text=True, errors="replace", stderr=subprocess.DEVNULL)
    return int(re.search(r"Pages:\s+(\d+)", told)[1])


def language(text):
    words = re.findall(r"\w+", text.lower())
    return max(LANGUAGES, key=lambda name: sum(map(words.count, LANGUAGES[name].split())))


def save(page, target):
    """The page, its text and its scan. Black and white loses pale print: such a page stays grey."""
    target.parent.mkdir(parents=True, exist_ok=True)
    file, chance = target.with_suffix(".pdf"), zlib.crc32(target.name.encode())
    quiet(["pdfseparate", "-f", page.number, "-l", page.number, page.pdf, file], check=True)
    text = subprocess.check_output(["pdftotext", "-q", "-raw", file, "-"], text=True)
    target.with_suffix(".txt").write_text(text)
    if told := language(text):
        target.with_suffix(".lang").write_text(told + "\n")
    dpi = DPI[chance % len(DPI)]
    image = scan.scanned(file, dpi, dpi > 150 and chance // 6 % 5 == 0)
    if page.lost(image):
        image = scan.scanned(file, dpi)
    scan.save(image, target.with_suffix(".png"), dpi)
    return f"{dpi}{' black and white' if image.mode == '1' else ''}"


def make_package(job):
    """Of each document the page with most lines that stand side by side; returns the lines for the list."""
    package, most, kind = job
    name, lines = package.replace("/", "-").replace("@", ""), []
    part = "held" if zlib.crc32(package.encode()) % 3 == 0 else "train"
    with tempfile.TemporaryDirectory() as place:
        place = Path(place)
        fetch(package, place)
        for number, file in enumerate(documents(place / "package", most), 1):
            try:
                pdf = as_pdf(file, place)
                pages = [Page(pdf, page) for page in range(1, min(PAGES_READ, length(pdf)) + 1)]
                if pages := [page for page in pages if not page.fault()]:
                    target = PAGES / f"wild/{part}/{name}-{number}"
                    scanned = save(max(pages, key=Page.side_by_side), target)
                    lines.append(f"wild/{part}/{target.name}\t{kind}\t{scanned}\n")
            except (subprocess.SubprocessError, OSError, printed.Failed) as error:
                print(f"{package} {file.name}: {error}", file=sys.stderr)
    return "".join(lines)


if __name__ == "__main__":
    if sys.argv[1:] != ["make"]:
        sys.exit(__doc__)
    with ProcessPoolExecutor(PROCESSES) as pool:
        made = "".join(pool.map(make_package, packages()))
    (PAGES / "wild.tsv").write_text(made)
    print(f"{made.count(chr(10))} pages in {PAGES}/wild")
