"""Prose that others wrote, for the stories: novels, news, articles on the stars of many peoples, a dictionary."""
import bz2
import functools
import gzip
import html
import re
import zlib


def paragraphs(files, name):
    """The paragraphs of a source in a folder: novel-4, news-12, stars-sami, dictionary."""
    kind, _, which = name.partition("-")
    if kind == "stars":
        return stars(files, which)
    return dictionary(files) if kind == "dictionary" else {"novel": novels, "news": news}[kind](files)[int(which)]


@functools.cache
def novels(files):
    data, at, found = next(files.rglob("Rdata.rdb")).read_bytes(), 0, []
    while at < len(data):  # each object: its length, then its packed bytes
        unpacker = zlib.decompressobj()
        text = "\n".join(r_strings(unpacker.decompress(data[at + 4:])))
        at = len(data) - len(unpacker.unused_data)
        if text.count("\n") > 5000:
            parts = [typeset(part) for part in text.split("\n\n")]
            found.append([part for part in parts if 80 < len(part) < 1500 and not part.isupper() and "CHAPTER" not in part])
    return found


@functools.cache
def news(files):
    """Each report: its heading, then its paragraphs."""
    found = []
    for name, unpacked in (("crude", gzip.decompress), ("acq", bz2.decompress)):
        texts = r_strings(unpacked(next(files.rglob(name + ".rda")).read_bytes()))
        for i, text in enumerate(texts):
            if len(text) > 350 and "\n" in text and not re.search(r"\d\s{3,}\d", text):
                heading = texts[texts.index("Reuters-21578 XML", i) - 3]
                heading = re.sub(r"\s*<[^>]*>|\s*\([^)]*\)", "", heading).title().replace("'S", "’s")
                text = re.sub(r"(?i)[\s.]*Reuter\W*$", ".", text.strip())
                parts = [part for part in re.split(r"\n\s{3,}", text) if len(part) > 30]
                found.append([heading] + [without_tickers(typeset(part)) for part in parts])
    return found


@functools.cache
def stars(files, people):
    text = next(files.rglob(f"skycultures/{people}/description.en.utf8")).read_text()
    parts = [typeset(html.unescape(re.sub(r"<[^>]*>", "", part))) for part in re.findall(r"<p>(.*?)</p>", text, re.S)]
    parts = [re.sub(r"\[[#\d, ]+\]", "", part) for part in parts]
    plain = re.compile(r"(?!.*http)[ -~‘’“”–—]{121,1599}")
    return [part for part in parts if plain.fullmatch(part)]


@functools.cache
def dictionary(files):
    """Entries: the headword, a tab, what it means."""
    text, found = gzip.open(next(files.rglob("jargon.txt.gz")), "rt").read(), []
    for head, entry in re.findall(r"^\s*:([^:\n]{2,30}):\s+(\S.*?)(?=\n\s*:[^:\n]{2,30}:)", text, re.S | re.M):
        entry = re.sub(r"\s+", " ", re.sub(r"[{}]", "", entry)).strip()
        if 60 < len(entry) < 420 and re.fullmatch(r"[ -~]*", entry):
            found.append(f"{head}\t{entry}")
    return found


def r_strings(data):
    """The character strings in a file of the language R."""
    found, at, mark = [], 0, re.compile(rb"\0[\x00-\x04][\x00-\x0a]\x09(....)", re.S)
    while match := mark.search(data, at):
        size = int.from_bytes(match[1], "big")
        at = match.end() + size if size < 100000 else match.start() + 1
        if size < 100000:
            found.append(data[match.end():at].decode("utf-8", "replace"))
    return found


def typeset(text):
    """Quotes and dashes as a printer sets them."""
    text = re.sub(r"\s+", " ", text).strip()
    text = re.sub(r"_([^_]+)_", r"\1", text).replace("``", '"').replace("''", '"')
    text = re.sub(r"--+", "—", text)
    text = re.sub(r'(^|[\s(—])"', r"\1“", text).replace('"', "”").replace("”s ", "’s ")
    return re.sub(r"(^|[\s(—“])'", r"\1‘", text).replace("'", "’")


def without_tickers(text):
    return re.sub(r"\s*<([^>]*)>", lambda name: " " + name[1] if re.search("[a-z]{2}", name[1]) else "", text).strip()
