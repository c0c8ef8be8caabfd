// OCR-A and OCR-B, fonts made to be read by machines.
//
// Every character is compared with all of the font. How large the font is, the line itself shows: the scale at which its
// characters fit best is the right one, be they capitals, small letters or signs.
#include <algorithm>
#include <atomic>
#include <cmath>
#include <memory>
#include <mutex>

#include "Platform/locks.h"
#include "font.h"
#include "medians.h"
#include "zone_reader.h"
#include "zovcore.h"
#include "zovfile.h"

#define DECLARE(result, name, arguments) extern "C" QV_EXPORT result name arguments;
MATRIX_ENTRIES(DECLARE)

namespace {

using namespace matrix;
using zones::Blob;

constexpr float UNLIKE = 0.65f;               // and below: none of the font's characters
constexpr float SURE = 0.85f, MARGIN = 0.04f; // how alike at least, and how much more than the next one

platform::Mutex mutex; // of the fonts
using Fonts = std::shared_ptr<const std::vector<Font>>;
alignas(Fonts) char room[sizeof(Fonts)];
Fonts &fonts = *new (room) Fonts; // never destroyed: a thread may still read when the process ends
std::atomic<ENGINE_PROGRESS_FN> progress{nullptr};

std::string font_file()
{
    char home[512] = "";
    ZovGetHomePath(home, sizeof home);
    return std::string(home) + "/ocr.shapes";
}

Fonts current_fonts()
{
    std::lock_guard lock(mutex);
    if (!fonts)
        if (std::vector<Font> loaded = load_fonts(font_file()); !loaded.empty())
            fonts = std::make_shared<const std::vector<Font>>(std::move(loaded));
    return fonts;
}

struct Match {
    const Glyph *glyph = nullptr;
    float likeness = -1, next = -1;
};

float likeness(const Picture &a, const Picture &b)
{
    float sums[4] = {}; // side by side, for the processor's vectors
    for (size_t at = 0; at < a.size(); at += 4)
        for (size_t lane = 0; lane < 4; ++lane)
            sums[lane] += a[at + lane] * b[at + lane];
    return sums[0] + sums[1] + sums[2] + sums[3];
}

struct Candidate {
    const Glyph *glyph;
    float likeness;
};

// Moves the ink about, in steps that are parts of a cell, until it lies on the glyphs as well as it can.
void compare(const Blob &ink, const Scale &scale, float reach, float step, std::vector<Candidate> &candidates)
{
    for (float x = -reach; x <= reach; x += step)
        for (float y = -reach; y <= reach; y += step) {
            const Picture picture = draw(ink, scale, x, y);
            for (Candidate &candidate : candidates)
                candidate.likeness = std::max(candidate.likeness, likeness(picture, candidate.glyph->picture));
        }
    std::sort(candidates.begin(), candidates.end(),
              [](const Candidate &a, const Candidate &b) { return a.likeness > b.likeness; });
}

Match match(const Blob &ink, const Font &font, const Scale &scale)
{
    constexpr float CLOSE = 0.1f;
    std::vector<Candidate> candidates;
    for (const Glyph &glyph : font.glyphs)
        candidates.push_back({&glyph, -1});
    compare(ink, scale, 0.5f, 0.5f, candidates);
    if (candidates[0].likeness - candidates[1].likeness < CLOSE && candidates[0].likeness > UNLIKE) {
        candidates.resize(FEWEST_GLYPHS);
        compare(ink, scale, 0.75f, 0.25f, candidates);
    }
    return {candidates[0].glyph, candidates[0].likeness, candidates[1].likeness};
}

Blob part_of(const Blob &blob, int from, int to)
{
    Blob part{{blob.place.left + from, blob.place.top, to - from, blob.place.height}, nullptr, 0};
    part.ink = zones::clip(blob.ink.get(), {from, 0, to - from, blob.place.height});
    // its own height: the neighbour may have been taller
    int first = part.place.height, last = 0;
    for (const Blob &piece : zones::find_blobs(part.ink.get())) {
        first = std::min(first, piece.place.top);
        last = std::max(last, piece.place.bottom());
        part.pixels += piece.pixels;
    }
    if (first >= last)
        return part;
    part.ink = zones::clip(part.ink.get(), {0, first, part.place.width, last - first});
    part.place.top += first;
    part.place.height = last - first;
    return part;
}

// Pieces that fit into one place of the pitch are one character; what is wider than one are several that touch.
std::vector<Blob> cut_characters(const std::vector<Blob> &pieces, float pitch)
{
    constexpr float WIDEST = 0.97f, TOUCHING = 1.3f; // of the pitch
    std::vector<Blob> characters;
    for (const Blob &piece : pieces) {
        if (float(piece.place.width) > TOUCHING * pitch) {
            const int places = std::max(2, int(std::lround(float(piece.place.width) / pitch)));
            const int count = std::min(places, piece.place.width);
            for (int i = 0; i < count; ++i)
                characters.push_back(
                    part_of(piece, piece.place.width * i / count, piece.place.width * (i + 1) / count));
        } else if (!characters.empty() &&
                   float(zones::united(characters.back().place, piece.place).width) < WIDEST * pitch) {
            characters.back() = join(std::move(characters.back()), copy(piece));
        } else {
            characters.push_back(copy(piece));
        }
    }
    return characters;
}

struct Reading {
    zones::Line line;
    Scale measured;      // by its characters
    float likeness = -1; // mean
};

Reading read_line(const std::vector<Blob> &pieces, const Font &font, const Scale &scale)
{
    constexpr float HIGH = 0.5f; // enough to measure
    const float pitch = font.pitch * scale.capital;
    Reading reading{{{}, scale.capital}, scale, 0};
    const std::vector<Blob> characters = cut_characters(pieces, pitch);
    std::vector<float> capitals, baselines;
    float last = 0;
    for (const Blob &ink : characters) {
        const Match found = match(ink, font, scale);
        const float middle = float(ink.place.left) + float(ink.place.width) / 2;
        const long steps = reading.line.characters.empty() ? 1 : std::lround((middle - last) / pitch);
        last = middle;
        const bool isSure = found.likeness > SURE && found.likeness - found.next > MARGIN;
        reading.line.characters.push_back({found.likeness > UNLIKE ? found.glyph->unicode : zones::REJECTED, ink.place,
                                           uint8_t(isSure ? 0 : LETTER_DOUBT_SUSPECT),
                                           uint8_t(std::clamp(steps - 1, 0L, 255L)), int(std::lround(scale.baseline))});
        reading.likeness += found.likeness / float(characters.size());
        if (found.glyph->height > HIGH) {
            capitals.push_back(float(ink.place.height) / found.glyph->height);
            baselines.push_back(float(ink.place.bottom()) - found.glyph->bottom * scale.capital);
        }
    }
    if (!capitals.empty())
        reading.measured = {median(capitals), median(baselines)};
    return reading;
}

// The highest character may be a capital, a small letter with or without an ascender, or a sign. What was read then tells
// the scale exactly. Lines of a zone are mostly set alike, so that the capitals of the line before are tried first.
Reading read_at_best_scale(const std::vector<Blob> &pieces, const Font &font, float capitalBefore)
{
    constexpr float GOOD = 0.9f;
    float highest = 0;
    std::vector<float> feet;
    for (const Blob &piece : pieces)
        highest = std::max(highest, float(piece.place.height));
    for (const Blob &piece : pieces)
        if (2 * float(piece.place.height) > highest)
            feet.push_back(float(piece.place.bottom()));
    Reading best;
    if (capitalBefore > 0)
        best = read_line(pieces, font, {capitalBefore, median(feet)});
    if (best.likeness > GOOD)
        return best;
    for (const float ratio : {1.0f, 1.15f, 0.93f, 0.72f, 1.3f})
        if (Reading reading = read_line(pieces, font, {highest / ratio, median(feet)});
            reading.likeness > best.likeness)
            best = std::move(reading);
    if (Reading again = read_line(pieces, font, best.measured); again.likeness > best.likeness)
        best = std::move(again);
    return best;
}

zones::Lines read_zone(const zones::Zone &zone, const std::vector<Font> &known)
{
    const size_t number = zone.fillingMethod == FM_OCRA ? 0 : zone.fillingMethod == FM_OCRB ? 1 : known.size();
    if (number >= known.size())
        throw ZOV_MODULE_NOT_FOUND;
    std::vector<Blob> blobs = zones::find_blobs(zone.ink.get());
    constexpr int RULE = 20; // times as wide as high, which touching characters never are
    const int speck = std::max(2, zone.resolution / 100);
    std::erase_if(blobs, [&](const Blob &blob) {
        return std::max(blob.place.width, blob.place.height) < speck || blob.place.width > RULE * blob.place.height;
    });
    zones::Lines lines;
    for (const std::vector<Blob> &row : zones::in_lines(std::move(blobs), [](const Blob &blob) { return blob.place; }))
        lines.push_back(read_at_best_scale(row, known[number], lines.empty() ? 0 : lines.back().capital).line);
    return lines;
}

} // namespace

int32_t MatrGetVer() { return 1200; }

// The fonts wait for the first page: the engine is started to see whether it is there, too.
ZOVERR MatrInit()
{
    int32_t missing = 0; // in: whether it exists
    const ZOVERR code = ZovAccess(font_file().c_str(), &missing);
    return code != ZOV_OK ? code : missing ? ZOV_MODULE_LOAD : ZOV_OK;
}

ZOVERR MatrQuit()
{
    std::lock_guard lock(mutex);
    fonts.reset();
    return ZOV_OK;
}

ZOVERR MatrSetCallback(ENGINE_PROGRESS_FN callback)
{
    progress = callback;
    return ZOV_OK;
}

ZOVERR MatrSetParams(uintptr_t) { return ZOV_OK; } // it has none
ZOVERR MatrSetHCHK(HCHK) { return ZOV_OK; }        // nor words

// Nobody has shapes for the other fonts, whose zones stay empty.
ZOVERR MatrRecognize(HIMG image, uint32_t *counts, ENGINE_LETTER_FN deliver)
{
    std::shared_ptr<const std::vector<Font>> known;
    try {
        known = current_fonts();
    } catch (...) {
        return ZOV_NO_MEMORY;
    }
    if (!known)
        return ZOV_MODULE_LOAD;
    return zones::read(RM_MAT, {FM_OCRA, FM_OCRB, FM_MICR, 12, 13}, image, counts, progress, deliver,
                       [&](const zones::Zone &zone) { return read_zone(zone, *known); });
}
