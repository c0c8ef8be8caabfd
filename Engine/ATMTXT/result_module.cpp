// The result module: sorts an image's letters, writes pages into a result file and reads them back.
//
// The module only remembers whether it was started; all work is done on a page made for the call, so pages may be
// sorted and written at the same time.

#include <algorithm>
#include <atomic>
#include <cstring>
#include <ctime>

#include "ATMTXT/converter_library.h"
#include "ATMTXT/drawings/drawings.h"
#include "ATMTXT/drawings/drawn_pictures.h"
#include "ATMTXT/missing_ink.h"
#include "ATMTXT/page_writer.h"
#include "ATMTXT/pixels.h"
#include "ATMTXT/shades.h"
#include "ATMTXT/text_language.h"
#include "ATMTXT/text_output.h"
#include "ATMTXT/traced.h"
#include "Ground/thread_settings.h"
#include "IMG/image_calls.h"
#include "IMG/page_memory.h"
#include "IMG/registry.h"
#include "ImgProc/rules/page_rules.h"
#include "even_tints.h"
#include "img.h"
#include "imgproc.h"
#include "rects.h"
#include "stamps_over_print.h"

namespace {

std::atomic<bool> started = false;

// The ruling lines along a cell's edges.
int rules_of(const CELL_INFO &cell)
{
    return (cell.leftWidth ? ATM_RULE_LEFT : 0) | (cell.topWidth ? ATM_RULE_TOP : 0) |
           (cell.rightWidth ? ATM_RULE_RIGHT : 0) | (cell.bottomWidth ? ATM_RULE_BOTTOM : 0);
}

void add_zone(atm::Page &page, const CZone &source)
{
    atm::Zone zone;
    zone.rect = source.rect;
    zone.seq = source.seq;
    zone.type = source.type;
    std::vector<RECT> cells;
    std::vector<int> rules;
    if (source.Table()) {
        CTable table = *source.Table();
        table.Sort(); // the host may be on a walk over its column lines
        for (const CELL_INFO &cell : table.Cells()) {
            cells.push_back({source.rect.left + cell.rect.left, source.rect.top + cell.rect.top,
                             source.rect.left + cell.rect.right, source.rect.top + cell.rect.bottom});
            rules.push_back(rules_of(cell));
        }
    }
    page.add_zone(zone, cells);
    for (size_t c = 0; zone.table() && c < rules.size(); ++c)
        page.cells[size_t(page.zones.back().firstCell) + c].rules = rules[c];
}

// Zones, cells and letters of an image.
atm::Page page_of(CImage &image)
{
    atm::Page page;
    page.resolution = std::max(image.XRes(), 1);
    page.size = image.Size();
    page.letters = image.GetText(&page.letterCount);
    for (int i = 0; i < image.ZoneCount(); ++i)
        add_zone(page, image.Zone(i));
    return page;
}

// Where a host has edited the zones, text may look like a drawing that was none before. It stays text, on that drawing.
void keep_text(CImage &image, const atm::Page &page, atm::Drawings &drawings)
{
    if (drawings.places.empty() || !PageMemory::of(image).are_zones_edited(image))
        return;
    atm::Page asFound = page;
    asFound.zones.clear();
    for (const CZone &zone : PageMemory::of(image).zonesFound)
        add_zone(asFound, zone);
    const atm::Drawings before = atm::find_drawings(image, asFound);
    for (const atm::Line &line : page.lines) {
        const RECT box = page.box_of(line);
        const auto shows = [&](const RECT &drawing) { return 2 * Area(Intersect(box, drawing)) > Area(box); };
        if (std::ranges::any_of(drawings.places, shows) && std::ranges::none_of(before.places, shows))
            drawings.texts.push_back(box);
    }
}

// None where they cannot be found: a document can do without.
std::vector<RECT> ruling_lines_of(CImage &image)
{
    constexpr int THICKEST = 10; // part of an inch
    PageRules found;
    status_of([&] { found = rules_of_page(&image, nullptr, THICKEST); });
    std::vector<RECT> rules;
    for (const tagZOVLINE &line : found.horizontal) {
        const int y = (line.y1 + line.y2) / 2, above = line.thickness / 2;
        rules.push_back({line.x1, y - above, line.x2, y - above + line.thickness});
    }
    for (const tagZOVLINE &line : found.vertical) {
        const int x = (line.x1 + line.x2) / 2, before = line.thickness / 2;
        rules.push_back({x - before, line.y1, x - before + line.thickness, line.y2});
    }
    return rules;
}

// Where a host's zone holds the words of a stamp, they are part of its text: letters that the page does not show without the stamp,
// or that stand where others do.
bool is_in_text(CImage &image, const RECT &stamp)
{
    const LockedPixels bits(image.GetBin());
    int32_t count = 0;
    const LETTER *const letters = image.GetText(&count);
    std::vector<RECT> below; // or of it
    for (const LETTER *letter = letters; letter < letters + count; ++letter)
        if (const RECT box = atm::box_of(*letter); Contains(stamp, box) && letter->zone < image.ZoneCount() &&
                                                   !is_zone_of_stamp(image.Zone(letter->zone).rect, stamp))
            below.push_back(box);
    return std::ranges::any_of(below, [&](const RECT &box) {
        const RECT onBits = {image.Or2Bn(box.left), image.Or2Bn(box.top), image.Or2Bn(box.right),
                             image.Or2Bn(box.bottom)};
        return black_pixels(bits, Intersect(onBits, image.GetBin()->Bounds())) == 0 ||
               std::ranges::any_of(below, [&](const RECT &other) {
                   return &other != &box && 2 * Area(Intersect(box, other)) > Area(other);
               });
    });
}

// Lines of a map may look like a stamp over its names, but its picture shows them.
std::vector<RECT> stamps_of(CImage &image, const std::vector<RECT> &drawings)
{
    std::vector<RECT> places;
    const CImage *const bits = image.GetBin();
    if (const auto stamps = bits && bits->GetBinmode() & BINMODE_EVEN_TINTS ? stamps_over_print(&image) : nullptr)
        for (const StampOverPrint &stamp : *stamps) {
            const auto shows = [&](const RECT &drawing) {
                return 10 * Area(Intersect(stamp.place, drawing)) > 9 * Area(stamp.place);
            };
            if (std::ranges::none_of(drawings, shows) && !is_in_text(image, stamp.place))
                places.push_back(stamp.place);
        }
    return places;
}

// White print is read as black. Nobody wants to see the photographs of a dark page as negatives, but a sheet full of nothing but text
// is one, as microfilm gives it.
bool is_sheet_of_text(CImage &image, const atm::Page &page)
{
    constexpr int FULL = 400; // letters
    const atm::DrawnPictures pictures(image, page.resolution);
    return page.letterCount >= FULL && std::ranges::none_of(page.zones, [&](const atm::Zone &zone) {
               return zone.graphic() && !pictures.has_few_shades(zone.rect);
           });
}

// Of its file: text is often recognised without them.
bool has_colors(const AtmPage &page, const char *resultFile)
{
    constexpr int STEP = 5;    // pixels
    constexpr int LEAST = 24;  // levels between the channels: scanners tint grey a little
    constexpr int SMALL = 400; // an emblem is one pixel in so many
    HIMG loaded = nullptr;
    if (AtmLoadImage(page, resultFile, 0, &loaded) != ZOV_OK)
        return false;
    const std::unique_ptr<CImage> image(CImage::CheckHandle(loaded));
    const atm::Pixels pixels(*image);
    int colored = 0, count = 0;
    for (int y = 0; pixels && y < image->Height(); y += STEP)
        for (int x = 0; x < image->Width(); x += STEP, ++count) {
            const uint32_t color = pixels.color(x, y);
            const auto [least, most] = std::minmax({color >> 16, color >> 8 & 255, color & 255});
            colored += most - least > LEAST;
        }
    return colored > count / SMALL;
}

AtmPage header_of(CImage &image, const atm::Page &page, const char *resultFile)
{
    AtmPage header;
    const char *name = nullptr;
    if (image.GetPathName(&name, &header.page))
        header.file = name;
    const CImage *original = &image;
    while (original->GetGray())
        original = original->GetGray();
    if (original->GetPathName(&name, &header.originalPage))
        header.original = name;
    header.bitsPerPixel = image.BitsPerPixel();
    header.fax = image.GetFaxCorrection();
    header.rotation = IMG_ROTATE_NO + image.GetRotation();
    header.slope = image.GetSlope();
    header.cleared = PageMemory::of(image).cleared;
    header.language = text_language();
    header.resolution = page.resolution;
    header.width = image.Width();
    header.height = image.Height();
    const auto is_negative = [&] {
        return (original->BitsPerPixel() < 8 || is_sheet_of_text(image, page)) && !has_colors(header, resultFile);
    };
    header.inversion = // a host knows what it calls a negative
        image.GetInversion() && (ZovGetThreadSettings()->invert != IMG_INVERT_AUTO || is_negative());
    return header;
}

ZOVERR fail(ZOVERR code) { return ZovSetError(code, 0, ""); }

// Runs the work on the image behind a handle, in a turn of its own.
template <class Work>
ZOVERR with_image(bool isStarted, HIMG handle, Work work)
{
    if (!isStarted)
        return fail(ZOV_TXT_NOT_STARTED);
    const ImageTurn turn(handle, PageUse::CHANGES);
    if (turn.refusal() == ZOV_IMG_LOCKED)
        return fail(ZOV_IMG_LOCKED);
    return turn.image() ? work(*turn.image()) : fail(ZOV_TXT_UNAVAILABLE);
}

// `what` tells of them when there is no memory.
ZOVERR attach(CImage &image, const std::vector<LETTER> &letters, const char *what)
{
    const size_t bytes = letters.size() * sizeof(LETTER);
    auto *copy = static_cast<LETTER *>(ZovMemAlloc(ZOV_MEM_PLAIN, bytes));
    if (!copy)
        return ZovSetError(ZOV_NO_MEMORY, int32_t(bytes), what);
    std::memcpy(copy, letters.data(), bytes);
    image.Attach(copy, int32_t(letters.size()));
    return ZOV_OK;
}

ZOVERR sort(CImage &image)
{
    atm::Page page = page_of(image);
    if (image.ZoneCount() == 0 || !page.letters)
        return fail(ZOV_TXT_UNAVAILABLE);
    return page.letterCount == 0 ? ZOVERR(ZOV_OK) : attach(image, atm::sort_page(page), "Chars");
}

ZOVERR convert(CImage &image, const char *file)
{
    if (image.ZoneCount() == 0 || !file)
        return fail(ZOV_TXT_UNAVAILABLE);
    atm::Page page = page_of(image);
    if (page.letterCount > 0) {
        atm::lay_out_page(page);
        atm::find_table_tabs(page);
        atm::adjust_text_zones(page);
        page.shades = atm::find_shades(image, page);
    }
    page.rules = ruling_lines_of(image);
    atm::Drawings drawings = atm::find_drawings(image, page);
    keep_text(image, page, drawings);
    page.drawings = std::move(drawings.places);
    page.textsOnDrawings = std::move(drawings.texts);
    const std::vector<RECT> missing = atm::find_missing_ink(image, page);
    page.drawings.insert(page.drawings.end(), missing.begin(), missing.end());
    page.stamps = stamps_of(image, page.drawings);
    const AtmPage header = header_of(image, page, file);
    if (const ZOVERR code = atm::forget_replaced_image(file, header))
        return ZovSetError(code, 0, file);
    return atm::append_to_file(file, atm::page_records(page, header));
}

// Collects the letters of one page; styles, size and zone come from the records around them.
class LetterCollector {
public:
    std::vector<LETTER> letters;

    void collect(AtmReader &reader, uint32_t wanted)
    {
        for (std::string tag = reader.GetTag(); !tag.empty(); tag = reader.GetTag()) {
            if (tag == "PDT") {
                const AtmPage page = reader.GetPage();
                if (page.version < 40)
                    throw AtmError{ZovSetError(ZOV_TXT_RESULT_FILE, 0, "Bad or missing ATM file ID")};
                selected_ = ++page_ == int64_t(wanted);
            } else if (tag == "ZOV" || tag == "SHL") {
                const LETTER letter = tag == "ZOV" ? reader.GetLetter() : reader.GetHyphen();
                if (selected_)
                    add(letter);
            } else if (!selected_) {
                reader.SkipRecord();
            } else if (tag == "EOP") {
                end_letter(LETTER_END_ZONE);
                return;
            } else {
                follow(reader, tag);
            }
        }
    }

private:
    void follow(AtmReader &reader, const std::string &tag)
    {
        static const struct {
            const char *on, *off;
            uint8_t style;
        } switches[] = {{"BBT", "EBT", LETTER_STYLE_BOLD},
                        {"ITO", "ITF", LETTER_STYLE_ITALIC},
                        {"BUL", "EUL", LETTER_STYLE_UNDERLINED}};
        const std::vector<int> fields = reader.GetNumbers();
        for (const auto &known : switches) {
            if (tag == known.on)
                style_ |= known.style;
            if (tag == known.off)
                style_ &= uint8_t(~known.style);
        }
        if (tag == "APO") {
            end_letter(LETTER_END_ZONE);
            ++zone_;
            style_ = 0;
        } else if (tag == "BNP") {
            end_letter(0);
        } else if (tag == "SFS" && !fields.empty()) {
            size_ = uint8_t(fields[0]);
        } else if (tag == "SFF" && fields.size() >= 2) {
            fonts_ = uint8_t((fields[0] ? LETTER_STYLE_PROPORTIONAL : 0) | (fields[1] ? LETTER_STYLE_SERIF : 0));
        }
    }

    void add(LETTER letter)
    {
        if (letter.code == CHR_SPACE) {
            space_ = true;
            return;
        }
        if (space_)
            letter.spaces = 1;
        space_ = false;
        letter.style |= style_ | fonts_;
        letter.size = size_;
        letter.zone = uint16_t(zone_);
        letters.push_back(letter);
    }

    void end_letter(uint8_t also)
    {
        if (!letters.empty())
            letters.back().ends |= uint8_t(LETTER_END_PARAGRAPH | LETTER_END_LINE | also);
    }

    int64_t page_ = -1;
    bool selected_ = false, space_ = false;
    int zone_ = -1;
    uint8_t style_ = 0, fonts_ = 0, size_ = 10;
};

ZOVERR read_back(const char *file, uint32_t page, CImage &image)
{
    if (!file)
        return fail(ZOV_TXT_UNAVAILABLE);
    LetterCollector collector;
    try {
        AtmReader reader(file);
        collector.collect(reader, page);
    } catch (const AtmError &error) {
        return error.code;
    }
    return collector.letters.empty() ? ZOVERR(ZOV_OCR_NO_TEXT) : attach(image, collector.letters, "Letter cloud");
}

} // namespace

int32_t AtmGetVer()
{
    ZovTraceSetModuleFile("ATMTXT.!");
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    char date[64];
    std::strftime(date, sizeof(date), "%a %b %d %H:%M:%S %Y", localtime_r(&now, &local));
    ZovTrace(TRACE_LINE | TRACE_DETAIL, "\n\n\n%s\n", date);
    return 1200;
}

ZOVERR AtmInit()
{
    started = true;
    ZovTrace(TRACE_LINE, "AtmInit() = %04X\n", 0);
    return ZOV_OK;
}

ZOVERR AtmReset()
{
    ZovTrace(TRACE_LINE, "AtmReset() = %04X\n", 0);
    return ZOV_OK;
}

ZOVERR AtmQuit()
{
    release_converter();
    started = false;
    ZovTrace(TRACE_LINE, "AtmQuit() = %04X\n", 0);
    return ZOV_OK;
}

ZOVERR AtmSort(HIMG image)
{
    return traced([=] { return with_image(started, image, sort); }, "AtmSort(%Fp) = ????\n", "AtmSort(%Fp) = %04X\n",
                  image);
}

ZOVERR AtmConvert(HIMG image, const char *file, uint32_t flags)
{
    return traced([=] { return with_image(started, image, [=](CImage &page) { return convert(page, file); }); },
                  "AtmConvert(%Fp, \"%s\", %04X) = ????\n", "AtmConvert(%Fp, \"%s\", %04X) = %04X\n", image,
                  TraceStr(file), flags & 0xFFFF);
}

ZOVERR AtmReadAtm(const char *file, uint32_t page, HIMG image)
{
    return traced(
        [=] {
            return with_image(text_output_started(), image,
                              [=](CImage &target) { return read_back(file, page, target); });
        },
        "AtmReadAtm(\"%s\", %u, %Fp) = ????\n", "AtmReadAtm(\"%s\", %u, %Fp) = %04X\n", TraceStr(file), page, image);
}
