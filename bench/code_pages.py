#!/usr/bin/env python3
"""Bar codes of all kinds, drawn by zint, then turned, scaled, blurred and made noisy like scans: how many are read.

code_pages.py BIN [SEED]    BIN is the folder of bench_codes; another seed draws other codes

Each kind has six angles at five resolutions, with a narrow bar of a third of a millimetre. A last page has ten codes: its
time stands beside that of libzbar.
"""
import os
import random
import subprocess
import sys
import tempfile
from concurrent.futures import ThreadPoolExecutor

RESOLUTIONS = (150, 200, 300, 400, 600)
ANGLES = (0, 90, 180, 5, -5, 95)
TWO_DIMENSIONAL = 100
SIGNS = '0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%'
DRAWN = 6  # pixels of a narrow bar before scaling


def some(count, signs='0123456789'):
    return ''.join(random.choice(signs) for _ in range(count))


def checked_by_3(digits):
    total = sum(int(d) * (3 if (len(digits) - i) % 2 else 1) for i, d in enumerate(digits))
    return digits + str(-total % 10)


def upc_e(digits):
    """The long form of a short code has the same check digit."""
    d, last = digits[1:], digits[-1]
    middle = {'0': d[:2] + '00000' + d[2:5], '1': d[:2] + '10000' + d[2:5], '2': d[:2] + '20000' + d[2:5],
              '3': d[:3] + '00000' + d[3:5], '4': d[:4] + '00000' + d[4]}.get(last, d[:5] + '0000' + last)
    return digits + checked_by_3(digits[0] + middle)[-1]


def codes():
    """Type, zint's name, data, text that must be read, further arguments."""
    ean, ean8, upc = checked_by_3(some(1, '123456789') + some(11)), checked_by_3(some(7)), checked_by_3(some(11))
    short, digits, trade = '0' + some(5, '3456789') + some(1), some(10), checked_by_3(some(13))
    name, part = some(8, SIGNS[:36]), 'Part ' + some(3, SIGNS[:36]) + '-' + some(6)
    mixed = some(4, SIGNS[:36]) + '-' + some(1, 'abxyz') + some(3)
    postal = some(9)
    checked = name + SIGNS[sum(map(SIGNS.index, name)) % 43]
    while checked.endswith(' '):
        name = some(8, SIGNS[:36])
        checked = name + SIGNS[sum(map(SIGNS.index, name)) % 43]
    plain = [(0, 'EANX', ean), (0, 'EANX', ean8), (2, 'UPCA', upc), (4, 'C25INTER', digits), (5, 'C25INTER', trade),
             (6, 'CODE39', name), (9, 'EXCODE39', mixed), (10, 'CODE128', part), (15, 'C25IATA', digits),
             (17, 'C25IND', digits), (17, 'C25STANDARD', digits), (18, 'CODE93', mixed)]
    plain += [(TWO_DIMENSIONAL, kind, 'Dear reader, this is ' + some(12, SIGNS[:36]))
              for kind in ('PDF417', 'DATAMATRIX', 'QRCODE', 'AZTEC')]
    return [(t, kind, data[:7] if data == ean8 else data, data, []) for t, kind, data in plain] + [
        (1, 'EANX', ean + '+12', ean + ' 12', []),
        (1, 'UPCA', upc + '+12345', upc + ' 12345', []),
        (3, 'UPCE', short, upc_e(short), []),
        (7, 'CODE39', name, checked, ['--vers=1']),
        (8, 'CODE39', name, f'*{name}*', []),
        (12, 'CODABAR', f'A{digits}B', digits, []),
        (13, 'CODABAR', f'A{digits}B', f'A{digits}B', []),
        (14, 'POSTNET', postal, postal + str(-sum(map(int, postal)) % 10), []),
        (16, 'GS1_128', f'[01]{trade}[10]{name}', f'01{trade}10{name}', []),
    ]


def draw(job):
    file, _, kind, data, _, more, resolution, angle = job
    narrow = {'POSTNET': 0.58, 'DATAMATRIX': 0.42, 'QRCODE': 0.42, 'AZTEC': 0.42}.get(kind, 0.33)  # millimetres
    scale = 100 * narrow / 25.4 * resolution / DRAWN
    raw = file + '.raw.png'
    subprocess.run(['zint', '-b', kind, f'--scale={DRAWN // 2}', '--quietzones', '-d', data, '-o', raw] + more, check=True)
    subprocess.run(['convert', raw, '-colorspace', 'Gray', '-bordercolor', 'white', '-border', '36x36', '-background',
                    'white', '-rotate', str(angle), '-filter', 'Box', '-resize', f'{scale}%', '-blur', '0x0.6',
                    '-attenuate', '0.3', '+noise', 'Gaussian', '-density', str(resolution), '-units', 'PixelsPerInch',
                    '-depth', '8', file], check=True)
    os.remove(raw)


def ten_codes(folder):
    page = ['convert', '-size', '2480x3508', 'xc:white']
    kinds = []
    for _ in range(2):
        kinds += [('EANX', some(12)), ('CODE128', 'LOT ' + some(8)), ('CODE39', some(8, SIGNS[:36])),
                  ('C25INTER', some(10)), ('CODABAR', f'A{some(6)}B')]
    for i, (kind, data) in enumerate(kinds):
        file = f'{folder}/one{i}.png'
        subprocess.run(['zint', '-b', kind, '-d', data, '--scale=2', '--quietzones', '-o', file], check=True)
        page += [file, '-geometry', f'+{200 + i % 2 * 1100}+{300 + i // 2 * 600}', '-composite']
    subprocess.run(page + ['-colorspace', 'Gray', '-depth', '8', f'{folder}/ten.png'], check=True)
    return f'{folder}/ten.png'


def main():
    if len(sys.argv) < 2:
        sys.exit(__doc__)
    random.seed(int(sys.argv[2]) if len(sys.argv) > 2 else 1)
    program = os.path.join(sys.argv[1], 'bench_codes')
    with tempfile.TemporaryDirectory() as folder:
        jobs = []
        for resolution in RESOLUTIONS:
            for angle in ANGLES:
                jobs += [(f'{folder}/{len(jobs) + i}.png', *code, resolution, angle) for i, code in enumerate(codes())]
        with ThreadPoolExecutor() as pool:
            list(pool.map(draw, jobs))
        with open(f'{folder}/list', 'w') as lines:
            for file, kind, name, _, text, _, resolution, angle in jobs:
                lines.write('\t'.join(map(str, (file, kind, name, resolution, angle, text))) + '\n')
        subprocess.run([program, 'score', f'{folder}/list'], check=True)
        subprocess.run([program, 'speed', ten_codes(folder)], check=True)


main()
