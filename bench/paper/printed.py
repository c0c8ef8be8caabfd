"""Prints web pages; their text lies in the PDF in the order of their source."""
import base64
import re
import sys
import zlib
from pathlib import Path

from . import filled

try:
    from selenium import webdriver
    from selenium.common.exceptions import WebDriverException as Failed
    from selenium.webdriver.chrome.service import Service
except ImportError:
    sys.exit("This bench wants the packages python3-selenium and chromium-driver.")

PREPARE = Path(__file__).with_suffix(".js").read_text()
ARGUMENTS = [*"--headless --no-sandbox --disable-gpu --allow-file-access-from-files".split(),
             "--host-resolver-rules=MAP * ~NOTFOUND"]  # no network
WIDTH, HEIGHT, MARGIN = 8.27, 11.69, 0.5  # inches
SCALE = 0.8
SECONDS = 25


def cells(file):
    """Tables, lists and columns for every word of a page."""
    text = file.read_text(errors="replace")
    words = len(re.sub(r"<[^>]*>", " ", text).split())
    return len(re.findall(r"<t[dh]\b|<dt\b|<li\b|display: ?flex|float:", text, re.IGNORECASE)) / words if words > 150 else 0


def write(page, target, folder):
    """Placeholders give way to sentences, and pictures that are missing to photographs, out of the folder."""
    prose = " ".join(file.read_text() for file in sorted((folder / "magazine/train").glob("*.txt"))[:8])
    photos = [file.as_uri() for file in sorted((folder / "photos").glob("*.jpg"))[:8]]
    options = webdriver.ChromeOptions()
    for argument in ARGUMENTS:
        options.add_argument(argument)
    with webdriver.Chrome(service=Service("/usr/bin/chromedriver"), options=options) as browser:
        browser.set_page_load_timeout(SECONDS)
        browser.set_script_timeout(SECONDS)
        browser.set_window_size(round((WIDTH - 2 * MARGIN) * 96 / SCALE), round(3 * HEIGHT * 96 / SCALE))
        if "<%" in filled.read(page):
            page = filled.fill(page, zlib.crc32(page.name.encode()), re.findall(r"[a-z]{2,14}", prose))
        browser.get(page.resolve().as_uri())
        browser.execute_async_script(PREPARE, re.findall(r"[A-Z][^.!?]{20,120}[.!?]", prose), photos)
        margins = {f"margin{side}": MARGIN for side in ("Top", "Bottom", "Left", "Right")}
        pdf = browser.execute_cdp_cmd("Page.printToPDF", {"printBackground": True, "scale": SCALE, "paperWidth": WIDTH,
                                                          "paperHeight": HEIGHT, **margins})
    target.write_bytes(base64.b64decode(pdf["data"]))
