// Driving the kit: one work image from the start of a page to its end, one file for each zone.
#include "OCRMGR/engines/barcode2d_module.h"

#include <algorithm>
#include <atomic>
#include <string>
#include <vector>

#include "Ground/host_silence.h"
#include "Ground/stop_point.h"
#include "Ground/temporary_file.h"
#include "Ground/thread_settings.h"
#include "OCRMGR/engines/barcode2d_parameters.h"
#include "OCRMGR/reading/page_job.h"
#include "OCRMGR/settings/engine_settings.h"
#include "chr.h"
#include "imf.h"
#include "imgapi.h"

namespace {

constexpr int32_t KIT_VERSION = 343;
constexpr uint8_t LETTER_SIZE = 10;

constexpr ZOVERR KIT_FAILED = static_cast<ZOVERR>(202), CODES_FAILED = static_cast<ZOVERR>(204);

ZOVERR failed(const char *what, ZOVERR code)
{
    ZovTrace(TRACE_LINE, "O2DBar::%s failed\n", what);
    return code;
}

std::string new_name() // pages that are read side by side have an image each
{
    static std::atomic<uint32_t> pages{0};
    return "recimg" + std::to_string(pages++);
}

// Ties the kit's image to one run of Recognize(): the destructor frees it on each return, but only
// if the kit did make it. It keeps a reference to the entry table, so the table must outlive it.
class WorkImage {
public:
    explicit WorkImage(const FcsEntries &kit) : kit_(kit), made_(kit.FcsCreateWorkImage(name(), 0, 0, -1) == 0) {}
    ~WorkImage()
    {
        if (made_)
            kit_.FcsFreeImage(name());
    }
    // A copy would free the same image a second time.
    WorkImage(const WorkImage &) = delete;
    WorkImage &operator=(const WorkImage &) = delete;
    explicit operator bool() const { return made_; }
    const char *name() const { return name_.c_str(); }

private:
    const FcsEntries &kit_;
    // Must stay declared before made_: members are initialised in the order of declaration, and
    // the call that sets made_ already passes this name to the kit.
    const std::string name_ = new_name();
    const bool made_;
};

bool wants_check_digits()
{
    constexpr int ITF_CHECKED = 5, CODE_39_CHECKED = 7;
    // One copy of the settings answers for both flags.
    const EngineSettings settings = engine_settings();
    return settings.barcodes[ITF_CHECKED] || settings.barcodes[CODE_39_CHECKED];
}

// The kit's type as one of the types that a host knows.
uint32_t type_of(uint32_t bit)
{
    // Each case is a single bit. A combination of bits, or a bit not listed, gives 0, the value
    // that lastBarcode also has before the first code is read.
    switch (bit) {
    case 1: return 6;
    case 2: return 12;
    case 4: return 4;
    case 16: return 10;
    case 128: return 2;
    case 256: return 3;
    case 2048: return 14;
    default: return 0;
    }
}

uint16_t code_of(uint8_t byte)
{
    uint16_t code = 0;
    if (ChrConvFromPredefBit8(byte, CODESET_ANSI, &code) == ZOV_OK)
        return code;
    ZovTrace(TRACE_LINE, "O2DBar::Code conversion error%3d:\n", byte);
    return CHR_REJECTED;
}

} // namespace

// Lives only for one call of read_zone() and owns nothing. The rectangle is in pixels of the image
// for recognition, while the index counts the zones of the page.
struct O2DBar::Zone {
    const char *work; // the kit's name for its pixels
    CImage &image;    // for recognition
    RECT rect;
    uint16_t index;
};

O2DBar::O2DBar() : PartnerModule({"Barcode2D.so", MODULE_BARCODE2D, RM_SEA, {FM_BARCODE2D, FM_BARCODE}, false})
{
    with_engine_settings([](EngineSettings &settings) { settings.lastBarcode = 0; });
}

ZOVERR O2DBar::start_up()
{
    ZovTrace(TRACE_LINE, "O2DBar::Use\n");
    return PartnerModule::start_up();
}

ZOVERR O2DBar::bind()
{
    ZovTrace(TRACE_LINE, " OK\n");
    return entries_.bind(handle_);
}

ZOVERR O2DBar::start(int32_t &version)
{
    // The kit is not asked for its version; this fixed number is reported even if opening it then
    // fails.
    version = KIT_VERSION;
    return entries_.FcsApiOpen(0, 0) == 0 ? ZOV_OK : KIT_FAILED;
}

// The statistics are added to only at the end. When a zone fails, they stay as they were, although
// letters of earlier zones may already have gone to the host.
ZOVERR O2DBar::Recognize(HIMG handle, STATISTIC *statistics, ENGINE_LETTER_FN collect)
{
    if (!loaded_)
        return last_error();
    begin_pass(identity().fillingMethods.front());
    const uint32_t start = ZovGetTimeMSec();
    const WorkImage work(entries_);
    if (!work)
        return failed("FcsCreateWorkImage", KIT_FAILED);
    HIMG found = nullptr;
    if (ZOVERR code = ImgGetOCRImg(handle, &found))
        return code;
    CImage *page = CImage::CheckHandle(handle), *image = CImage::CheckHandle(found);
    if (!page || !image)
        return ZOV_IMG_HANDLE;
    STATISTIC counts{};
    // Zones are measured on the page, but pixels come from the image for recognition, which may be
    // smaller. With widths of 2000 and 1000 the factor is 0.5, and a left edge of 101 becomes 50,
    // since the fraction is cut off.
    const float factor = float(image->Width()) / float(page->Width());
    for (int32_t i = 0; i < page->ZoneCount(); ++i) {
        const CZone &zone = page->Zone(i);
        if (zone.rm != RM_SEA || zone.fm != FM_BARCODE2D)
            continue;
        stop_point();
        const RECT rect{int32_t(zone.rect.left * factor), int32_t(zone.rect.top * factor),
                        int32_t(zone.rect.right * factor), int32_t(zone.rect.bottom * factor)};
        // A thin zone can vanish in the scaling: edges at 100 and 101 both become 50 at a factor
        // of 0.5. It is passed over, and the page goes on.
        if (rect.left >= rect.right || rect.top >= rect.bottom)
            continue;
        if (ZOVERR code = read_zone({work.name(), *image, rect, uint16_t(i)}, counts, collect))
            return code;
    }
    statistics->recognitionTime += ZovGetTimeMSec() - start;
    statistics->letters += counts.letters;
    statistics->suspects += counts.suspects;
    statistics->rejects += counts.rejects;
    return ZOV_OK;
}

// The kit takes an image only by file name, so the temporary file object has to live until
// FcsLoadImage has returned.
ZOVERR O2DBar::load_zone(const Zone &zone)
{
    const TemporaryFile file("barimg", ".tif");
    if (file.name().empty())
        return failed("ZovGetTmpPath", KIT_FAILED);
    {
        const HostSilence silence; // it hears of the recognition, not of the file that this makes
        if (ImfSaveRect(file.name().c_str(), FF_TIFG32, zone.image.Handle(), &zone.rect, 0) != ZOV_OK)
            return failed("ZovSaveImgArea", ZOV_FILE_WRITE);
    }
    if (entries_.FcsLoadImage(zone.work, file.name().c_str(), 0, 0, 1) != 0)
        return failed("FcsLoadImage", ZOV_FILE_READ);
    return ZOV_OK;
}

// The pixels and all settings must be with the kit before FcsReadBarCodes. The codes are then
// fetched by number from the same work image, so they are delivered before the next zone is
// loaded.
ZOVERR O2DBar::read_zone(const Zone &zone, STATISTIC &counts, ENGINE_LETTER_FN collect)
{
    if (ZOVERR code = load_zone(zone))
        return code;
    if (entries_.FcsSelectBarCodeTypes(FCS_TYPES_2D) != 0)
        return failed("FcsSelectBarCodeTypes", ZOV_PARAMETER);
    uint32_t faxed = 0;
    OcrGetFaxed(&faxed);
    Barcode2dParameters parameters = usual_barcode2d_parameters(wants_check_digits(), manager().tradeoff, faxed != 0);
    // Comes after the usual values, so that the file has the last word where it names a key.
    if (!spec_params().empty())
        read_barcode2d_parameters(spec_params(), parameters);
    if (const auto &order = parameters.searchOrder)
        if (entries_.FcsSetBarCodeSearchOrder((*order)[0], (*order)[1], (*order)[2]) != 0)
            return failed("FcsSetBarCodeSearchOrder", ZOV_PARAMETER);
    if (entries_.FcsSetBarCodeMetrics(parameters.width, parameters.height, parameters.orientation, parameters.quality,
                                      parameters.options.empty() ? nullptr : parameters.options.c_str()) != 0)
        return failed("FcsSetBarCodeMetrics", ZOV_PARAMETER);
    int32_t found = 0, damaged = 0;
    if (entries_.FcsReadBarCodes(zone.work, parameters.most, parameters.fewestCharacters, parameters.fixedLength,
                                 parameters.fewestPartial, &found, &damaged) != 0)
        return failed("FcsReadBarCodes", CODES_FAILED);
    // The kit counts from 1, and readable and damaged codes have separate numbering. All readable
    // ones of a zone go out before the damaged ones.
    for (int32_t number = 1; number <= found; ++number)
        if (ZOVERR code = deliver_code(zone, number, counts, collect))
            return code;
    for (int32_t number = 1; number <= damaged; ++number)
        if (ZOVERR code = deliver_damaged(zone, number, counts, collect))
            return code;
    return ZOV_OK;
}

ZOVERR O2DBar::deliver_code(const Zone &zone, int32_t number, STATISTIC &counts, ENGINE_LETTER_FN collect)
{
    constexpr uint32_t LONGEST = 8192; // the largest codes hold 7,089 digits
    std::vector<char> data(LONGEST);
    FCS_BARCODE code{};
    code.size = LONGEST;
    // The loop below trusts the kit's byte count as an index into the buffer, so a count above the
    // buffer's size is refused here.
    if (entries_.FcsGetBarCodeData(zone.work, number, 0, data.data(), &code) != 0 || code.bytes > LONGEST)
        return failed("FcsGetBarCodeData", CODES_FAILED);
    for (uint32_t i = 0; i < code.bytes; ++i) {
        const auto byte = uint8_t(data[i]);
        // Shares the width of the code among its bytes. A length of 100 with 3 bytes gives the
        // places 0, 33, 66 and 100, so the widths 33, 33 and 34 leave no gap. Multiplying before
        // dividing keeps the rounding from adding up.
        const auto place = [&](uint32_t letters) { return int32_t(letters) * code.length / int32_t(code.bytes); };
        LETTER letter{};
        letter.left = uint16_t(zone.rect.left + code.x + place(i));
        letter.top = uint16_t(zone.rect.top + code.y);
        // With more bytes than pixels some shares are 0; these letters still get a width of 1.
        letter.width = uint16_t(std::max(1, place(i + 1) - place(i)));
        letter.height = uint16_t(code.height);
        letter.baseline = int16_t(code.height);
        letter.code = code_of(byte);
        letter.zone = zone.index;
        // Confidence turned round: 85 gives a doubt of 15. A byte without a character is fully
        // doubtful, however well the code was read.
        letter.doubt = letter.code == CHR_REJECTED ? 100 : uint8_t(100 - code.confidence);
        letter.style = LETTER_STYLE_PROPORTIONAL;
        letter.size = LETTER_SIZE;
        // Only the last byte ends the line, so each code stands on a line of its own.
        letter.ends = i + 1 == code.bytes ? LETTER_END_LINE : 0;
        if (ZOVERR answer = collect(&letter))
            return answer;
    }
    // Reached only when the host took every letter. A code of no bytes delivers nothing but still
    // counts as read. Later codes overwrite the type, so the last one read is what remains.
    counts.letters += code.bytes;
    ++counts.suspects; // of this engine: the codes that it read
    with_engine_settings([&](EngineSettings &settings) { settings.lastBarcode = type_of(code.type); });
    return ZOV_OK;
}

// One rejected letter holds the place of a code that could not be read.
ZOVERR O2DBar::deliver_damaged(const Zone &zone, int32_t number, STATISTIC &counts, ENGINE_LETTER_FN collect)
{
    constexpr int HEIGHT = 30;
    FCS_BARCODE code{};
    // Only success matters here: what the kit tells about the code is not used, and the letter
    // goes to the top left corner of the zone.
    if (entries_.FcsGetBarCodeData(zone.work, number, 1, nullptr, &code) != 0)
        return failed("FcsGetBarCodeData", CODES_FAILED);
    LETTER letter{};
    letter.left = uint16_t(zone.rect.left);
    letter.top = uint16_t(zone.rect.top);
    letter.width = 1;
    letter.height = letter.baseline = HEIGHT;
    letter.code = CHR_REJECTED;
    letter.zone = zone.index;
    letter.doubt = 100;
    letter.style = LETTER_STYLE_PROPORTIONAL;
    letter.size = LETTER_SIZE;
    letter.ends = LETTER_END_LINE;
    ++counts.rejects;
    return collect(&letter);
}
