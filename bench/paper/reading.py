"""Reads the pages with a program and reports how many characters are right and in order."""
import os
import subprocess
import time
from concurrent.futures import ProcessPoolExecutor
from statistics import fmean

from .scan import copies
from .score import score

PROCESSES = int(os.environ.get("JOBS", 4))
SECONDS = 120  # of work for a page, however busy the machine is
WIDTH = 44     # of the column with the names


def images(folder, sets, only):
    """{name: image} of all pages that have a text."""
    found = {f"{group}/{image.stem}": image for group in sets for image in sorted((folder / group).iterdir())
             if image.suffix in (".png", ".tif", ".jpg") and image.with_suffix(".txt").exists()}
    return {name: image for name, image in found.items() if not only or image.stem in only.split(",")}


def read(program, image, text, languages=()):
    """Has a program read an image, in English unless it is told another language; returns the seconds it took."""
    text.parent.mkdir(parents=True, exist_ok=True)
    text.unlink(missing_ok=True)
    command = ["tesseract", image, text.with_suffix("")] if program == "open" else [f"{program}/recognize", image, text]
    if languages:
        command[1:1] = ["-l", ("+" if program == "open" else ",").join(languages)]
    start = time.monotonic()
    try:
        subprocess.run(["prlimit", f"--cpu={SECONDS}", *command], stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL,
                       timeout=10 * SECONDS, env={**os.environ, "OMP_THREAD_LIMIT": "1"})
    except subprocess.TimeoutExpired:
        pass  # no text: nothing was read
    return time.monotonic() - start


def languages(page, program):
    """What a page is written in, where NAME.lang tells: the language's name here and in the open engine."""
    told = page.with_suffix(".lang")
    return told.read_text().split()[program == "open":][:1] if told.exists() else ()


def measure(folder, program, pages, with_copies):
    """{(page, copy): (score, seconds)}"""
    scans = {(name, "original"): image for name, image in pages.items()}
    with ProcessPoolExecutor(PROCESSES) as pool:
        if with_copies:
            folders = [folder / "copies" / name.strip("/") for name in pages]
            list(pool.map(copies, pages.values(), folders))
            scans |= {(name, copy.stem): copy for name, place in zip(pages, folders) for copy in sorted(place.iterdir())}
        texts = folder / "texts" / program.strip("/").replace("/", "-")
        targets = [texts / name.strip("/") / f"{copy}.txt" for name, copy in scans]
        spoken = [languages(pages[name], program) for name, _ in scans]
        seconds = list(pool.map(read, [program] * len(scans), scans.values(), targets, spoken))
        scores = list(pool.map(score, [pages[name] for name, _ in scans], targets))
    print(f"texts in {texts}")
    return dict(zip(scans, zip(scores, seconds)))


def report(folder, found):
    """A line for each page and each kind; all figures go into a file."""
    listed = [line.split("\t") for file in folder.glob("*.tsv") for line in file.read_text().splitlines()]
    kinds, pages, groups = {name: kind for name, kind, _ in listed}, {}, {}
    for (name, copy), (value, _) in found.items():
        pages.setdefault(name, {})[copy] = value
    print("page".ljust(WIDTH) + "original    best   worst")
    for name, scores in pages.items():
        worst = min(scores, key=scores.get)
        print(f"{name:{WIDTH}}  {scores['original']:.4f}  {max(scores.values()):.4f}  {scores[worst]:.4f}  {worst}")
        groups.setdefault(kinds.get(name, "other"), []).append(scores)
    for kind, group in [*sorted(groups.items()), ("all", pages.values())]:
        print(f"{kind} ({len(group)})".ljust(WIDTH) + f"  {fmean(scores['original'] for scores in group):.4f}  with copies "
              f"{fmean(value for scores in group for value in scores.values()):.4f}")
    details = folder / "results" / time.strftime("%m%d-%H%M%S.tsv")
    details.parent.mkdir(parents=True, exist_ok=True)
    details.write_text("".join(f"{name}\t{copy}\t{value:.4f}\t{seconds:.2f}\n"
                               for (name, copy), (value, seconds) in found.items()))
    print(f"details in {details}")


def compare(found, file):
    """What changed since an older run, the largest losses first."""
    older = {tuple(line.split("\t")[:2]): float(line.split("\t")[2]) for line in file.read_text().splitlines()}
    changes = sorted((found[key][0] - value, *key) for key, value in older.items() if key in found)
    for change, name, copy in changes:
        if abs(change) >= 0.001:
            print(f"{change:+.4f}  {name} {copy}")
    print(f"{fmean(change for change, *_ in changes):+.4f} on the mean" if changes else f"{file} has other pages")
