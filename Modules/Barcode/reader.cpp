// Each band of a strip (profile.h) is read by itself. What at least two of them say, and no more say otherwise, is a code: one
// band alone may be wrong even where its check digit is right.
#include "reader.h"

#include <algorithm>
#include <cmath>

#include "codes.h"
#include "postnet.h"
#include "profile.h"
#include "rects.h"
#include "two_of_five.h"

namespace {

struct Found {
    Content content;
    // In page pixels from the beginning of the first run. All bands of a strip share that
    // beginning, so places from different bands can be compared.
    float start, end; // along the runs
};

uint32_t formats_for(const Enabled &enabled)
{
    uint32_t formats = 0;
    const auto add = [&](std::initializer_list<BarType> types, uint32_t some) {
        if (enabled.any(types))
            formats |= some;
    };
    add({BAR_EAN}, CODE_EAN);
    // A supplement stands beside an EAN or UPC code, so these are searched for even where only the
    // supplement is enabled.
    add({BAR_SUPPLEMENT}, CODE_EAN | CODE_UPC_A | CODE_UPC_E);
    add({BAR_UPC_A}, CODE_UPC_A);
    add({BAR_UPC_E}, CODE_UPC_E);
    add({BAR_ITF, BAR_ITF_CHECKED}, CODE_ITF);
    add({BAR_39, BAR_39_CHECKED, BAR_39_STARS, BAR_39_ASCII}, CODE_39);
    add({BAR_128, BAR_128_CHECK_SENT, BAR_UCC_128}, CODE_128);
    add({BAR_CODABAR, BAR_CODABAR_ENDS}, CODE_CODABAR);
    add({BAR_93}, CODE_93);
    return formats;
}

// Types that share a format are told apart here; without a content the code is dropped. Code 93
// needs no test, as its format is asked for only when its type is enabled.
std::optional<Content> content_of(const FoundCode &code, const Enabled &enabled)
{
    switch (code.format) {
    case CODE_EAN: return ean_content(enabled, code.bytes);
    case CODE_UPC_A: return upc_a_content(enabled, code.bytes);
    case CODE_UPC_E: return upc_e_content(enabled, code.bytes);
    case CODE_ITF: return itf_content(enabled, code.bytes);
    case CODE_39: return code39_content(enabled, code.bytes);
    case CODE_128: return code128_content(enabled, code.bytes, code.ucc, code.check);
    case CODE_CODABAR: return codabar_content(enabled, code.bytes);
    case CODE_93: return Content{BAR_93, code.bytes};
    default: return {};
    }
}

// The runs drawn as one line of pixels, in which a narrow bar is always equally wide.
class Drawing {
public:
    explicit Drawing(const std::vector<float> &runs)
    {
        constexpr float NARROW = 12, WIDEST = 60;
        std::vector<float> sorted = runs;
        // The width taken as narrow lies a fifth of the way up the sorted ones: of 31 runs, the
        // seventh smallest. There must be at least one run; measure_bars leaves out bands without
        // edges.
        const auto low = sorted.begin() + long(sorted.size() / 5);
        std::nth_element(sorted.begin(), low, sorted.end());
        // A narrow run of 2.5 pixels gives a scale of 4.8, so one of 5 pixels is drawn 24 wide.
        const float scale = NARROW / std::max(0.5f, *low);
        float place = 0;
        for (size_t i = 0; i < runs.size(); ++i) {
            starts_.push_back(place);
            // Where the run begins in the drawing, as its pixels are added only below.
            ends_.push_back(int(line_.size()));
            place += runs[i];
            // At least one pixel, so that no run vanishes and white and black stay in turn; at
            // most 720, so that a wide margin does not swell the line.
            const int width = std::max(1, int(std::lround(std::min(runs[i] * scale, WIDEST * NARROW))));
            line_.insert(line_.end(), size_t(width), i % 2 ? 0 : 255);
        }
    }

    const std::vector<uint8_t> &line() const { return line_; }
    // Where the run begins that a pixel of the drawing belongs to.
    float place(int x) const
    {
        // With runs that begin at 0, 12 and 36, pixel 20 finds 36 and steps back to the second
        // run. A pixel below 0 would land in front of the first, so callers clamp.
        const auto next = std::upper_bound(ends_.begin(), ends_.end(), x);
        return starts_[size_t(next - ends_.begin()) - 1];
    }

private:
    std::vector<uint8_t> line_;
    std::vector<float> starts_;
    std::vector<int> ends_;
};

std::vector<Found> read_band(const Widths &widths, const Enabled &enabled)
{
    std::vector<Found> found;
    CodeQuery query;
    query.formats = formats_for(enabled);
    query.supplements = enabled[BAR_SUPPLEMENT];
    if (query.formats) {
        const Drawing drawing(widths.runs);
        const int length = int(drawing.line().size());
        for (const FoundCode &code : find_codes(drawing.line().data(), length, 1, query))
            if (const auto content = content_of(code, enabled))
                found.push_back({*content, drawing.place(std::max(0, code.place.left)),
                                 drawing.place(std::min(length - 1, code.place.right + 1))});
    }
    // These read the widths themselves, without the drawing. Industrial and matrix share one type,
    // so enabling it tries both.
    for (const auto &[type, kind] : {std::pair{BAR_AIRLINE, TwoOfFive::airline},
                                     {BAR_2_OF_5, TwoOfFive::industrial},
                                     {BAR_2_OF_5, TwoOfFive::matrix}})
        if (enabled[type])
            for (const Digits &digits : read_two_of_five(widths.runs, kind))
                found.push_back({{type, digits.text}, digits.start, digits.end});
    return found;
}

struct Candidate {
    Found found;
    size_t first, last, votes; // bands
};

bool overlap(const Found &a, const Found &b) { return a.start < b.end && b.start < a.end; }

std::vector<Candidate> count_votes(const std::vector<Widths> &bands, const Enabled &enabled)
{
    std::vector<Candidate> candidates;
    for (size_t band = 0; band < bands.size(); ++band)
        for (const Found &found : read_band(bands[band], enabled)) {
            // The same text further along the strip is a code of its own. The place compared is
            // that from the band that saw it first.
            const auto same = std::find_if(candidates.begin(), candidates.end(), [&](const Candidate &other) {
                return other.found.content.text == found.content.text &&
                       other.found.content.type == found.content.type && overlap(other.found, found);
            });
            if (same == candidates.end()) {
                candidates.push_back({found, band, band, 1});
            } else {
                // Bands come in rising order, so this stays the highest; a band in between may
                // have missed the code.
                same->last = band;
                ++same->votes;
            }
        }
    return candidates;
}

// Codes may stand close above each other: only those in the same bands are rivals.
bool wins(const Candidate &candidate, const std::vector<Candidate> &all)
{
    constexpr size_t LEAST = 2;
    // With 3 votes against 2 the first wins; with 3 against 3 neither does. The candidate must be
    // an element of `all`, not a copy, or it would be its own rival.
    return candidate.votes >= LEAST && std::none_of(all.begin(), all.end(), [&](const Candidate &other) {
               return &other != &candidate && overlap(other.found, candidate.found) && other.first <= candidate.last &&
                      candidate.first <= other.last && other.votes >= candidate.votes;
           });
}

Reading placed(const Candidate &candidate, const std::vector<Widths> &bands, float factor)
{
    const Widths &first = bands[candidate.first], &last = bands[candidate.last];
    // One direction comes from the runs, the other from the first and last band that saw the code.
    // A first run at -20 and a place of 120 give 100 on the page, and 50 with a factor of 0.5.
    const float start = first.start + candidate.found.start, end = first.start + candidate.found.end;
    const auto scaled = [&](float v) { return int(v * factor); };
    const RECT rect =
        first.upright
            ? RECT{scaled(start), scaled(float(first.band.top)), scaled(end), scaled(float(last.band.bottom))}
            : RECT{scaled(float(first.band.left)), scaled(start), scaled(float(last.band.right)), scaled(end)};
    return {candidate.found.content.type, candidate.found.content.text, rect};
}

// A strip and its neighbour may both have seen a code between them.
bool is_known(const Reading &reading, const std::vector<Reading> &known)
{
    return std::any_of(known.begin(), known.end(), [&](const Reading &other) {
        return other.text == reading.text && other.type == reading.type && Overlap(other.rect, reading.rect);
    });
}

// A row holds all codes whose middle is not below the foot of its highest one.
void sort_by_rows(std::vector<Reading> &readings)
{
    std::sort(readings.begin(), readings.end(),
              [](const Reading &a, const Reading &b) { return a.rect.top < b.rect.top; });
    for (auto row = readings.begin(); row != readings.end();) {
        // If the highest code goes from 100 to 200, one from 150 to 230 has its middle at 190 and
        // joins the row; one from 180 to 260 has it at 220 and begins the next.
        const auto end = std::find_if(row, readings.end(), [foot = row->rect.bottom](const Reading &reading) {
            return (reading.rect.top + reading.rect.bottom) / 2 > foot;
        });
        std::sort(row, end, [](const Reading &a, const Reading &b) { return a.rect.left < b.rect.left; });
        row = end;
    }
}

} // namespace

std::vector<Reading> read_zone(CImage &page, CImage &binary, float factor, const RECT &zone, const Enabled &enabled)
{
    std::vector<Reading> readings;
    for (const Strip &strip : find_strips(binary, zone)) {
        const std::vector<Widths> bands = measure_bars(page, factor, strip, zone);
        const std::vector<Candidate> candidates = count_votes(bands, enabled);
        for (const Candidate &candidate : candidates)
            if (wins(candidate, candidates))
                if (const Reading reading = placed(candidate, bands, factor); !is_known(reading, readings))
                    readings.push_back(reading);
    }
    // Postnet is read once for the whole zone, so it has no votes; its places are already in
    // pixels of the searched image.
    if (enabled[BAR_POSTNET])
        for (const PostalCode &code : read_postnet(binary, zone))
            readings.push_back({BAR_POSTNET, code.digits, code.rect});
    // The letters are delivered in this order, and the type kept as the last is that of the final
    // code in it.
    sort_by_rows(readings);
    return readings;
}
