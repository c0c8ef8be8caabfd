"""What the pages are set with: fonts, photographs and documents, out of Debian packages."""
import gzip
import os
import re
import subprocess
import tempfile

from PIL import Image

from packages import unpack

FONTS = """adf-accanthis adf-baskervald adf-gillius adf-tribun bebas-neue cabin cantarell century-catalogue comfortaa
    courier-prime crosextra-caladea crosextra-carlito dejavu-core dosis ebgaramond gfs-didot goudybookletter inter karla lato
    league-spartan liberation linuxlibertine lmodern open-sans prociono quattrocento roboto-slab roboto-unhinted
    sil-gentiumplus urw-base35 vollkorn yrsa-rasa""".split()
FILES = [line.split() for line in """
    r-cran-janeaustenr *.rdb
    r-cran-tm *.rda
    jargon-text *.txt.gz
    stellarium-data */skycultures/*/description.en.utf8 */skycultures/greek_*/*.jpg
    python3-skimage */skimage/data/*
    python3-sklearn */datasets/images/*
    mate-backgrounds */nature/*
    lomiri-wallpapers-20.04 *.jpg
    plasma-workspace-wallpapers */2560x1600.jpg
    asymptote-doc *.pdf
    debian-history *.pdf
    gnuplot-doc *.pdf
    maxima-doc *.pdf *.pdf.gz
    octave-doc *.pdf *.pdf.gz
    texlive-publishers-doc *.pdf""".strip().split("\n")]
PHOTO_SIZE = 1400  # pixels at most: 300 dpi over half a sheet
FONT_SETTINGS = """<?xml version="1.0"?><!DOCTYPE fontconfig SYSTEM "fonts.dtd">
<fontconfig><dir>{0}/fonts</dir><cachedir>{0}/font-cache</cachedir></fontconfig>"""


class Sources:
    def __init__(self, folder):
        self.folder, self.files = folder, folder / "files"
        os.environ["FONTCONFIG_FILE"] = str(folder / "fonts.conf")

    def fetch(self):
        """All packages, once."""
        packages = self.folder / "packages"
        for font in FONTS:
            unpack("fonts-" + font, packages, self.folder / "fonts")
        for package, *patterns in FILES:
            unpack(package, packages, self.files / package, *patterns)
        (self.folder / "fonts.conf").write_text(FONT_SETTINGS.format(self.folder))

    def photo(self, name):
        """A photograph in grey."""
        small = self.folder / "photos" / f"{name.replace('/', '-')}.jpg"
        if not small.exists():
            files = [file for file in self.files.rglob("*") if file.suffix in (".png", ".jpg") and name in str(file).lower()]
            image = Image.open(max(files, key=lambda file: file.stat().st_size)).convert("L")
            image.thumbnail((PHOTO_SIZE, PHOTO_SIZE))
            small.parent.mkdir(exist_ok=True)
            part = small.with_suffix(f".{os.getpid()}")  # other pages may want it, too
            image.save(part, "JPEG", quality=88)
            part.rename(small)
        return small

    def take_page(self, document, page, target):
        """A page of a document that others wrote: NAME.pdf and its text, in the order in which it was set."""
        file = next(file for file in sorted(self.files.rglob(document + "*")) if file.suffix in (".pdf", ".gz"))
        with tempfile.NamedTemporaryFile() as unpacked:
            if file.suffix == ".gz":
                unpacked.write(gzip.decompress(file.read_bytes()))
                unpacked.flush()
                file = unpacked.name
            subprocess.run(["pdfseparate", "-f", page, "-l", page, file, target.with_suffix(".pdf")], check=True)
        text = subprocess.check_output(["pdftotext", "-raw", target.with_suffix(".pdf"), "-"], text=True)
        target.with_suffix(".txt").write_text(re.sub("L ?A ?TEX", "LATEX", text))
