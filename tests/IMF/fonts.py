"""fonts.py LIST: compares a table of fonts with what fontTools reads in their files; each difference is a line."""
import string
import sys
from fontTools.ttLib import TTFont

CHARACTERS = string.digits + string.ascii_uppercase + string.ascii_lowercase
different = 0
for line in open(sys.argv[1], encoding="latin-1"):
    path, units, family, full, post_script, style, pitch, numbers = line.rstrip("\n").split("\t")
    font = TTFont(path, lazy=True)
    os2, names, glyphs, cmap = font["OS/2"], font["name"], font["glyf"], font.getBestCmap()
    panose = os2.panose
    expected = [panose.bFamilyType, panose.bSerifStyle, panose.bWeight, panose.bProportion, panose.bContrast,
                panose.bStrokeVariation, panose.bArmStyle, panose.bLetterForm, panose.bMidline, panose.bXHeight]
    for character in CHARACTERS:
        glyph = glyphs[cmap[ord(character)]] if ord(character) in cmap else None
        empty = glyph is None or glyph.numberOfContours == 0
        expected += [0, 0] if empty else [glyph.xMax - glyph.xMin, glyph.yMax - glyph.yMin]

    def named(number):
        texts = [n.toUnicode() for n in names.names if n.platformID == 3 and n.nameID == number]
        return "".join(chr(ord(c) & 255) for c in texts[-1]) if texts else ""

    words = named(6)
    italic = os2.fsSelection & 1 or "It" in words or "Oblique" in words
    bold = os2.fsSelection & 32 or any(w in words for w in ("Black", "Bd", "Bold", "bold", "Demi", "Heavy", "Sb"))
    for what, ours, theirs in (("units", int(units), font["head"].unitsPerEm),
                               ("family", family, named(1)[:63]), ("name", post_script, named(6)[:127]),
                               ("style", style, f"{int(bool(italic))}{int(bool(bold))}"),
                               ("fixed pitch", int(pitch) & 1, int(panose.bProportion == 9)),
                               ("sizes", [int(n) for n in numbers.split()], expected)):
        if ours != theirs:
            print(path, what, ours, theirs)
            different += 1
sys.exit(different != 0)
