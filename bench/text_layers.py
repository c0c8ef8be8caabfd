#!/usr/bin/env python3
"""text_layers.py FOLDER [IMAGE...]: whether the text layers of PDF pages help.

Sets 30 documents with ruled tables with LibreOffice and counts the words that the layer has and the result has not. Each
IMAGE, with its text beside it as NAME.txt, becomes two searchable PDF files, one by tesseract and one by `recognize`; for
these it tells the share of right characters in the layer, in what is read without it, and in the result.

Needs the packages libreoffice-writer-nogui, hunspell-en-us and tesseract-ocr. BIN names another folder with programs than
build/release/bin.
"""
import os
import random
import subprocess
import sys
from collections import Counter
from pathlib import Path

from paper.score import score
from paper.usage import wants

BIN = Path(os.environ.get("BIN", Path(__file__).resolve().parent.parent / "build/release/bin"))
WORDS = [word for word in (line.split("/")[0] for line in open("/usr/share/hunspell/en_US.dic", encoding="utf-8"))
         if word.isascii() and word.islower() and 2 < len(word) < 11]
FONTS = ["Liberation Serif", "Liberation Sans", "Carlito", "DejaVu Sans", "Liberation Mono", "Caladea"]


def cell(chance, column):
    words = " ".join(chance.choice(WORDS) for _ in range(1 if column == 0 else chance.randint(1, 3)))
    numbers = [f"{chance.randint(0, 99)}.{chance.randint(0, 99):02}", f"${chance.randint(1, 9999):,}.50",
               f"{chance.randint(1, 28):02}/{chance.randint(1, 12):02}/{chance.randint(1990, 2026)}",
               str(chance.randint(1, 99999))]
    return chance.choice([words, words, *numbers])


def document(i):
    chance = random.Random(i)
    font = f"<font face='{FONTS[i % 6]}' style='font-size:{8 + i % 5}pt'>"

    def row(columns):
        cells = (f"<td align={chance.choice(['left', 'right'])}>{font}{cell(chance, k)}</font></td>" for k in range(columns))
        return f"<tr>{''.join(cells)}</tr>"

    columns = chance.randint(3, 7)
    prose = f"<p>{font}{' '.join(chance.choice(WORDS) for _ in range(40))}</font></p>"
    rows = "".join(row(columns) for _ in range(chance.randint(8, 22)))
    return (f"<html><body>{prose}<table border={1 + i % 3} cellspacing=0 cellpadding={i % 4} width=100%>{rows}</table>"
            f"{prose}</body></html>")


def tables(folder):
    files = [folder / f"table{i:02}.html" for i in range(30)]
    for i, file in enumerate(files):
        file.write_text(document(i))
    subprocess.run(["soffice", f"-env:UserInstallation=file://{folder.resolve()}/profile", "--headless", "--convert-to",
                    "pdf:writer_web_pdf_Export", "--outdir", folder, *files], check=True, stdout=subprocess.DEVNULL)
    return [file.with_suffix(".pdf") for file in files]


def scans(folder, images):
    for image in images:
        for maker in "tesseract", "recognize":
            file = folder / f"{image.stem}-{maker}.pdf"
            program = ["tesseract", image, file.with_suffix(""), "pdf"] if maker == "tesseract" else [BIN / "recognize", image, file]
            subprocess.run(program, check=True, stderr=subprocess.DEVNULL)
            yield image, file


def read(folder, files):
    subprocess.run([BIN / "bench_text_layers", folder, *files], check=True)


def main():
    wants(__doc__, 1)
    folder, images = Path(sys.argv[1]), [Path(name) for name in sys.argv[2:]]
    folder.mkdir(parents=True, exist_ok=True)
    read(folder, tables(folder))
    typed = lost = 0
    for layer in folder.glob("table*.layer"):
        words = Counter(layer.read_text().split())
        typed += words.total()
        lost += (words - Counter(layer.with_suffix(".joined").read_text().split())).total()
    print(f"ruled tables: {lost} of {typed} typed words lost")
    pages = list(scans(folder, images))
    if pages:
        read(folder, [file for _, file in pages])
    for image, file in pages:
        shares = (f"{kind} {score(image, folder / f'{file.stem}-0.{kind}'):.4f}" for kind in ("layer", "read", "joined"))
        print(f"{file.stem}: {', '.join(shares)}")


if __name__ == "__main__":
    main()
