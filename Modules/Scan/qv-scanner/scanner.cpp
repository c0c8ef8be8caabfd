/*
 * Drives one SANE device through numbered parameters, translating each into whichever of the
 * device's own option names and words fits. Settings arrive in set, which applies them at once
 * through set_now or, while a sheet is in, holds them in waiting_ until begin applies them for the
 * next sheet. A sheet begins in start_sheet and has to be closed by sheet_ended or give_up_sheet,
 * which clear isSheetIn_. Asking whether the feeder has paper can itself start a sheet;
 * start_sheet then finds it under way and does not start another.
 */
#include "scanner.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <optional>
#include <utility>

#include "failure.h"
#include "sane_status.h"

namespace {

constexpr int RESOLUTIONS[] = VSC_RESOLUTIONS;
// Edges and paper sizes count in 1200ths of an inch. An inch is 25.4 mm, so one millimetre is
// about 47.24 units.
constexpr double UNITS_PER_MM = 1200 / 25.4;

// set_now and get index this table by parameter - VSC_LEFT, so the rows must keep the order of the
// four parameter numbers, and those must be consecutive.
constexpr struct {
    uint32_t parameter;
    const char *option;
} EDGES[] = {{VSC_LEFT, "tl-x"}, {VSC_TOP, "tl-y"}, {VSC_RIGHT, "br-x"}, {VSC_BOTTOM, "br-y"}};

bool contains(const std::string &text, std::string_view part)
{
    return std::search(text.begin(), text.end(), part.begin(), part.end(), is_same_letter) != text.end();
}

bool is_feeder(const std::string &source)
{
    return contains(source, "adf") || contains(source, "feeder") || contains(source, "automatic");
}
// A name can pass both this test and is_feeder, such as "adf table"; sources and select let the
// feeder win then.
bool is_glass(const std::string &source)
{
    return contains(source, "flatbed") || contains(source, "table") || contains(source, "platen") ||
           contains(source, "normal");
}

// Devices name their modes each in its own way: the first word that one of them has or, failing that, holds.
std::optional<std::string> mode_named(const std::vector<std::string> &modes, std::initializer_list<const char *> words)
{
    // An exact match for any word beats a partial one: with the modes "true gray" and "gray" and
    // the word "gray", the second mode is chosen although the first also holds the word.
    for (const char *word : words)
        for (const std::string &mode : modes)
            if (is_same(mode, word))
                return mode;
    // A name like "gray halftone" holds a wanted word but means another kind of picture, so this
    // looser pass leaves such modes out.
    for (const char *word : words)
        for (const std::string &mode : modes)
            if (contains(mode, word) && !contains(mode, "halftone") && !contains(mode, "diffusion"))
                return mode;
    return {};
}

// The entries belong to SANE and are valid only until the next sane_get_devices, so a name has to
// be copied before listing again. The result is never empty, which lets callers take the first
// element unasked.
std::vector<const SANE_Device *> connected()
{
    const SANE_Device **list = nullptr;
    check(sane_get_devices(&list, SANE_FALSE));
    std::vector<const SANE_Device *> devices;
    for (; list && *list; ++list)
        devices.push_back(*list);
    if (devices.empty())
        throw Failure(VSC_NO_DEVICE);
    return devices;
}

SANE_Handle opened(const std::string &name)
{
    SANE_Handle device = nullptr;
    const SANE_Status status = sane_open(name.c_str(), &device);
    // Tested ahead of check, which would report this status as VSC_REFUSED.
    if (status == SANE_STATUS_INVAL) // no such device
        throw Failure(VSC_NO_DEVICE, name);
    check(status, name);
    return device;
}

} // namespace

// The initialisers depend on each other in the order of the member declarations: the name opens
// the device, and the open device is needed for options_. If options_ throws, device_ closes the
// handle again.
Scanner::Scanner(const std::string &name)
    : name_(name.empty() ? connected()[0]->name : name), device_(opened(name_)), options_(device_.get())
{
}

std::string Scanner::next_after(const std::string &name)
{
    const std::vector<const SANE_Device *> devices = connected();
    const auto current =
        std::find_if(devices.begin(), devices.end(), [&](const SANE_Device *device) { return name == device->name; });
    // Wraps round: after the last device, or when the name is not in the list, comes the first.
    return (current == devices.end() || current + 1 == devices.end() ? devices[0] : current[1])->name;
}

// Only the list knows it; the network is left out.
std::string Scanner::about(bool model) const
{
    const SANE_Device **list = nullptr;
    if (sane_get_devices(&list, SANE_TRUE) == SANE_STATUS_GOOD)
        for (; list && *list; ++list)
            if (name_ == (*list)->name || (*list)->name == name_ + ":0")
                return model ? (*list)->model : (*list)->vendor;
    // A name that the local list lacks, or a listing that failed, ends here: the name stands in
    // for the model, and the vendor stays empty.
    return model ? name_ : "";
}

// Unlike set, this goes to the device at once and never through waiting_. An unknown option and a
// rejected value give the same failure.
void Scanner::set_option(const std::string &option, const std::string &value)
{
    const auto found = options_.find({option.c_str()});
    if (!found || options_.set(*found, value) != SANE_STATUS_GOOD)
        throw Failure(VSC_REFUSED, name_ + ": " + option + " = " + value);
}

// ---- parameters ----

void Scanner::set(uint32_t parameter, uint16_t value)
{
    // Has to come before the test of isSheetIn_, because a reset ends the sheet instead of waiting
    // for it. Values in waiting_ survive it and go to the next sheet.
    if (parameter == VSC_RESET)
        return give_up_sheet();
    // The value is not tried out yet, so no refusal is reported here; a later value for the same
    // parameter replaces it.
    if (isSheetIn_) {
        waiting_[parameter] = value;
        return;
    }
    // A value left over from the last sheet would otherwise still be reported by get, and begin
    // would apply it over the new one.
    waiting_.erase(parameter);
    if (!set_now(parameter, value))
        throw Failure(VSC_REFUSED, name_);
}

bool Scanner::set_now(uint32_t parameter, uint16_t value)
{
    const auto set = [&](std::initializer_list<const char *> names, double number) {
        const auto option = options_.find(names);
        return option && options_.set(*option, number) == SANE_STATUS_GOOD;
    };
    switch (parameter) {
    case VSC_RESOLUTION:
        // The main resolution alone decides success. The y-resolution follows where the device has
        // one, to keep both axes alike.
        if (!set({"resolution", "x-resolution"}, value))
            return false;
        set({"y-resolution"}, value);
        return true;
    case VSC_LEFT:
    case VSC_TOP:
    case VSC_RIGHT:
    case VSC_BOTTOM: {
        // Kept for get, which needs it when the device has no such option; setting then succeeds
        // as well.
        stored_[parameter] = value;
        const auto option = options_.find({EDGES[parameter - VSC_LEFT].option});
        // An option that does not count in pixels is taken to count in millimetres. The value 2400
        // is two inches: 600 pixels at 300 dpi, or 50.8 mm. Pixels depend on the resolution in
        // force, and setting a resolution here does not rescale the edges, so it should be set
        // before them.
        const double scale =
            option && option->about->unit == SANE_UNIT_PIXEL ? get(VSC_RESOLUTION) / 1200.0 : 1 / UNITS_PER_MM;
        return !option || options_.set(*option, value * scale) == SANE_STATUS_GOOD;
    }
    case VSC_PAPER_WIDTH:
    case VSC_PAPER_LENGTH:
        // The stored value is what get reports, so it does not matter whether the device has a
        // page size option or accepts the number.
        stored_[parameter] = value;
        set({parameter == VSC_PAPER_WIDTH ? "page-width" : "page-height"}, value / UNITS_PER_MM);
        return true;
    case VSC_BRIGHTNESS: return set_percent("brightness", value);
    case VSC_CONTRAST: return set_percent("contrast", value);
    case VSC_BRIGHTNESS_UNITS:
    case VSC_CONTRAST_UNITS: {
        const auto option = options_.find({parameter == VSC_CONTRAST_UNITS ? "contrast" : "brightness"});
        // Units count upwards from the option's smallest value: in a range of -100 to 100, the
        // value 30 sets -70.
        return option && options_.set(*option, Options::smallest(*option) + value) == SANE_STATUS_GOOD;
    }
    case VSC_PIXELS: return set_pixels(value);
    case VSC_PIXELS_COMPANION: stored_[parameter] = value; return true;
    case VSC_SOURCE:
        // Feeder else glass is accepted on every device because start_sheet can fall back to the
        // glass; another value must share a bit with what is offered. It is only recorded here and
        // reaches the device in select.
        if (value != VSC_FEEDER_ELSE_GLASS && !(sources() & value))
            return false;
        stored_[parameter] = value;
        return true;
    case VSC_DUPLEX:
        // 1 means one side and 2 means both; like the source, this is applied by select when a
        // sheet begins.
        if (value != 1 && !(value == 2 && offers_duplex()))
            return false;
        stored_[parameter] = value;
        return true;
    case VSC_DROP_OUT: {
        const auto option =
            options_.find({"dropout-color", "drop-out-color", "dropoutcolor", "color-filter", "dropout"});
        const char *const color = value == VSC_RED ? "red" : value == VSC_GREEN ? "green" : "blue";
        // Without an option no colour is dropped anyway, so asking for none succeeds, while asking
        // for a colour is refused below.
        if (value == VSC_NO_COLOR && !option)
            return true;
        const auto mode = option ? value == VSC_NO_COLOR ? mode_named(Options::choices(*option), {"none", "default"})
                                                         : mode_named(Options::choices(*option), {color})
                                 : std::nullopt;
        if (!mode || options_.set(*option, *mode) != SANE_STATUS_GOOD)
            return false;
        stored_[parameter] = value;
        return true;
    }
    // Only 0 is valid, and get answers 0 by default, so there is nothing to store.
    case VSC_START:
    case VSC_FILE_FORMAT: return value == 0;
    default: return false;
    }
}

uint32_t Scanner::get(uint32_t parameter)
{
    // A held value is reported although the device still works with the old one, so a caller reads
    // back what it has set.
    if (const auto waiting = waiting_.find(parameter); waiting != waiting_.end())
        return waiting->second;
    const auto stored = [&](uint32_t otherwise) {
        const auto found = stored_.find(parameter);
        return found == stored_.end() ? otherwise : found->second;
    };
    switch (parameter) {
    case VSC_RESOLUTION: {
        const auto option = options_.find({"resolution", "x-resolution"});
        // 300 is assumed for a device without the option, and it then also serves to convert edges
        // given in pixels.
        return option ? uint32_t(std::lround(options_.value(*option))) : 300;
    }
    case VSC_LEFT:
    case VSC_TOP:
    case VSC_RIGHT:
    case VSC_BOTTOM: {
        const auto option = options_.find({EDGES[parameter - VSC_LEFT].option});
        if (!option)
            return stored(0);
        // The inverse of the scale in set_now: 600 pixels at 300 dpi become 2400 units again.
        const double scale = option->about->unit == SANE_UNIT_PIXEL ? 1200.0 / get(VSC_RESOLUTION) : UNITS_PER_MM;
        return uint32_t(std::lround(options_.value(*option) * scale));
    }
    case VSC_BRIGHTNESS:
    case VSC_BRIGHTNESS_UNITS:
    case VSC_CONTRAST:
    case VSC_CONTRAST_UNITS: {
        const auto option = options_.find({parameter < VSC_CONTRAST_UNITS ? "brightness" : "contrast"});
        if (!option)
            throw Failure(VSC_REFUSED, name_);
        const double low = Options::smallest(*option), range = Options::largest(*option) - low;
        const double above = options_.value(*option) - low;
        const bool inUnits = parameter == VSC_BRIGHTNESS_UNITS || parameter == VSC_CONTRAST_UNITS;
        // The percentage is the place within the option's range: 0 in a range of -100 to 100 gives
        // 50. If both ends are equal, 50 is returned, which avoids dividing by zero.
        return uint32_t(std::lround(inUnits ? above : range > 0 ? above / range * 100 : 50));
    }
    case VSC_PIXELS: return pixels();
    case VSC_SOURCE: return stored(VSC_FEEDER_ELSE_GLASS);
    case VSC_DUPLEX:
    case VSC_DROP_OUT: return stored(1);
    // The last answer is repeated while there is one, since asking anew may draw in a sheet.
    case VSC_FEEDER: return feeder_ ? *feeder_ : ask_feeder();
    case VSC_LINE_BYTES: {
        SANE_Parameters page{};
        check(sane_get_parameters(handle(), &page), name_);
        // SANE numbers the red, green and blue frames after grey and RGB. Such a frame holds one
        // colour, while the finished page holds all three side by side, so 2550 bytes here make
        // lines of 7650.
        return uint32_t(page.bytes_per_line) * (page.format >= SANE_FRAME_RED ? 3 : 1);
    }
    default: return stored(0);
    }
}

bool Scanner::set_percent(const char *name, uint16_t percent)
{
    const auto option = options_.find({name});
    if (!option || percent > 100)
        return false;
    const double low = Options::smallest(*option);
    // 75 percent of a range of -50 to 50 sets 25.
    return options_.set(*option, low + (Options::largest(*option) - low) * percent / 100) == SANE_STATUS_GOOD;
}

// Sets the mode first, then the depth, and finally asks the device what it would deliver, because
// accepted options alone do not prove that the pixel type is the wanted one.
bool Scanner::set_pixels(uint16_t type)
{
    const int bits = type == VSC_BLACK_WHITE ? 1 : 8;
    // Looked up anew at each use, since setting the mode can make the depth option come or go.
    const auto depth = [&] { return options_.find({"depth", "bit-depth"}); };
    if (const auto option = options_.find({"mode"})) {
        const std::vector<std::string> modes = Options::choices(*option);
        const auto grey = mode_named(modes, {"gray", "grey", "grayscale", "true gray"});
        auto mode = type == VSC_BLACK_WHITE ? mode_named(modes, {"lineart", "binary", "black & white", "monochrome"})
                    : type == VSC_GREY      ? grey
                    : type == VSC_COLOR     ? mode_named(modes, {"color", "colour", "24bit color"})
                                            : std::nullopt;
        // A device without a line mode can still give black and white as grey with one bit.
        if (!mode && type == VSC_BLACK_WHITE && depth() && Options::smallest(*depth()) == 1)
            mode = grey;
        if (!mode || options_.set(*option, *mode) != SANE_STATUS_GOOD)
            return false;
    }
    // Set only when the device has exactly the wanted depth: if it offers 1 and 16 where 8 is
    // wanted, the depth is left as it is.
    if (const auto option = depth()) // gone when the mode leaves no choice
        if (Options::nearest(*option, bits) == bits)
            options_.set(*option, double(bits));
    return pixels() == type;
}

uint32_t Scanner::pixels() const
{
    SANE_Parameters page{};
    check(sane_get_parameters(handle(), &page), name_);
    // Separate red, green and blue frames count as colour too, not only RGB.
    return page.format != SANE_FRAME_GRAY ? VSC_COLOR : page.depth == 1 ? VSC_BLACK_WHITE : VSC_GREY;
}

// ---- capabilities ----

uint32_t Scanner::sources() const
{
    const auto option = options_.find({"source"});
    // With no source to choose from, an option that tells whether a page is loaded marks a device
    // that feeds its paper.
    if (!option)
        return options_.find({"page-loaded"}) ? VSC_PAPER_FEEDER : VSC_GLASS;
    uint32_t sources = 0;
    for (const std::string &source : Options::choices(*option))
        sources |= is_feeder(source) ? VSC_PAPER_FEEDER : is_glass(source) ? VSC_GLASS : 0;
    // Names that pass neither test add nothing; if none passes, the device is taken to have a
    // glass.
    return sources ? sources : uint32_t(VSC_GLASS);
}

// Two sides may be offered by a switch, by an ADF mode or by a source with "duplex" in its name.
// select handles the same three, so a new way has to be added in both places.
bool Scanner::offers_duplex() const
{
    if (options_.find({"duplex", "adf-mode"}))
        return true;
    const auto option = options_.find({"source"});
    const std::vector<std::string> sources = option ? Options::choices(*option) : std::vector<std::string>();
    return std::any_of(sources.begin(), sources.end(), [](auto &source) { return contains(source, "duplex"); });
}

uint32_t Scanner::capability(uint32_t id) const
{
    const auto largest = [&](const char *name, double scale) {
        const auto option = options_.find({name});
        return option ? uint32_t(std::lround(Options::largest(*option) * scale)) : 0;
    };
    const auto range = [&](const char *name) {
        const auto option = options_.find({name});
        return option ? uint32_t(std::lround(Options::largest(*option) - Options::smallest(*option))) : 0;
    };
    const auto resolution = options_.find({"resolution", "x-resolution"});
    uint32_t mask = 0;
    switch (id) {
    // 3 means that feeder and glass are both there; only then is there something to fall back on.
    case VSC_CAP_SOURCES: mask = sources(); return mask == 3 ? mask | VSC_FEEDER_ELSE_GLASS : mask;
    case VSC_CAP_LARGEST_RESOLUTION:
    case VSC_CAP_RESOLUTIONS:
        // Bit i stands for RESOLUTIONS[i]. For the list the bits add up, while for the largest
        // each hit replaces the one before, which requires the table to rise. Hits at places 0, 2
        // and 3 give 13 for the list and 8 for the largest.
        for (size_t i = 0; i < std::size(RESOLUTIONS); ++i)
            if (resolution && std::abs(Options::nearest(*resolution, RESOLUTIONS[i]) - RESOLUTIONS[i]) < 0.5)
                mask = (id == VSC_CAP_RESOLUTIONS ? mask : 0) | 1u << i;
        return mask;
    case VSC_CAP_WIDTH: return largest("br-x", UNITS_PER_MM);
    case VSC_CAP_LENGTH: return largest("br-y", UNITS_PER_MM);
    // One bit for each value that VSC_DUPLEX accepts: 1 alone, or 1 and 2 together.
    case VSC_CAP_DUPLEX: return offers_duplex() ? 3 : 1;
    case VSC_CAP_BRIGHTNESS_UNITS: return range("brightness");
    case VSC_CAP_CONTRAST_UNITS: return range("contrast");
    case VSC_CAP_PIXELS: {
        const auto mode = options_.find({"mode"});
        // With no mode to choose, the type that the device delivers now is the only one reported.
        if (!mode)
            return pixels();
        const std::vector<std::string> modes = Options::choices(*mode);
        const auto depth = options_.find({"depth", "bit-depth"});
        const bool grey = mode_named(modes, {"gray", "grey"}).has_value();
        const bool lines = mode_named(modes, {"lineart", "binary", "black", "monochrome"}).has_value();
        // Has to agree with set_pixels, which also makes black and white from grey with one bit.
        return (lines || (grey && depth && Options::smallest(*depth) == 1) ? VSC_BLACK_WHITE : 0) |
               (grey ? VSC_GREY : 0) | (mode_named(modes, {"color", "colour"}) ? VSC_COLOR : 0);
    }
    case VSC_CAP_DROP_OUT: {
        const auto option =
            options_.find({"dropout-color", "drop-out-color", "dropoutcolor", "color-filter", "dropout"});
        const std::vector<std::string> colors = option ? Options::choices(*option) : std::vector<std::string>();
        return VSC_NO_COLOR | (mode_named(colors, {"red"}) ? VSC_RED : 0) |
               (mode_named(colors, {"green"}) ? VSC_GREEN : 0) | (mode_named(colors, {"blue"}) ? VSC_BLUE : 0);
    }
    case VSC_CAP_TRANSFER: return 0x800;
    case VSC_CAP_ADJUSTMENTS:
        return (options_.find({"brightness"}) ? 1u : 0u) | (options_.find({"contrast"}) ? 2u : 0u);
    default: return 0;
    }
}

// ---- sheets ----

void Scanner::cancel() { sane_cancel(handle()); }

// Some feeders count their paper anew whenever the source is set: only when it changes.
void Scanner::select(bool feeder)
{
    const bool both = get(VSC_DUPLEX) == 2;
    if (const auto option = options_.find({"source"})) {
        const std::string now = options_.text(*option);
        std::string best;
        // The first fitting source stands until one comes whose name agrees with the wish for one
        // or two sides. Of "ADF Front", "ADF Back" and "ADF Duplex", one side takes the first and
        // two sides take the last.
        for (const std::string &source : Options::choices(*option))
            if (feeder ? is_feeder(source) : is_glass(source) && !is_feeder(source))
                if (best.empty() || (contains(source, "duplex") == both && contains(best, "duplex") != both))
                    best = source;
        if (!best.empty() && best != now)
            check(options_.set(*option, best), name_);
    }
    if (!feeder)
        return;
    // These switches are brought into line where they exist; unlike a refused source, a refusal
    // here does not stop the scan.
    if (const auto option = options_.find({"duplex"}); option && options_.value(*option) != double(both))
        options_.set(*option, double(both));
    if (const auto option = options_.find({"adf-mode"}))
        options_.set(*option, std::string(both ? "Duplex" : "Simplex"));
}

void Scanner::begin(bool feeder)
{
    // waiting_ is emptied before the first value is applied, so get, which set_now uses for edges
    // in pixels, reads the device and not a held resolution. The values go out in the order of
    // their parameter numbers.
    for (const auto &[parameter, value] : std::exchange(waiting_, {}))
        if (!set_now(parameter, value)) { // the feeder's last sheet still counts as under way
            // Cancelling releases that sheet so that the setting can be tried again. If it is
            // refused once more, the old setting stays and the scan goes on.
            cancel();
            set_now(parameter, value);
        }
    select(feeder);
    // Noted for the page now, because get may later return a value that is held for the next
    // sheet.
    resolution_ = get(VSC_RESOLUTION);
    const SANE_Status status = sane_start(handle());
    // The device is released before check throws, and isSheetIn_ is still false then, so a failed
    // start leaves no sheet to close.
    if (status != SANE_STATUS_GOOD)
        cancel();
    check(status, name_);
    isSheetIn_ = true;
    isFromFeeder_ = feeder;
}

void Scanner::start_sheet()
{
    // The answer described the paper before this sheet, so it is dropped even if the sheet is
    // already in.
    feeder_.reset();
    // feeder_state has already drawn this sheet in; it is the one to be read now.
    if (isSheetIn_)
        return;
    const uint32_t source = get(VSC_SOURCE), offered = sources();
    if (source == VSC_GLASS || !(offered & VSC_PAPER_FEEDER))
        return begin(false);
    try {
        begin(true);
    } catch (const Failure &failure) {
        // Only an empty feeder leads to the glass, and only if the source allows it and the device
        // has one. A jam or an open cover is passed on.
        if (failure.code != VSC_NO_PAPER || source == VSC_PAPER_FEEDER || !(offered & VSC_GLASS))
            throw;
        begin(false);
    }
}

void Scanner::sheet_ended()
{
    isSheetIn_ = false;
    if (!isFromFeeder_) // a feeder's next sheet follows without
        cancel();
}

void Scanner::give_up_sheet()
{
    // Cancels for the feeder as well, unlike sheet_ended, since the sheet may have been read only
    // in part.
    isSheetIn_ = false;
    cancel();
}

// Asked again, a feeder may have new paper.
VSC_FEEDER_STATE Scanner::ask_feeder()
{
    // Cleared first, so that a failure in feeder_state leaves no old answer for get to repeat.
    feeder_.reset();
    feeder_ = feeder_state();
    return *feeder_;
}

VSC_FEEDER_STATE Scanner::feeder_state()
{
    if (isSheetIn_)
        return isFromFeeder_ ? VSC_FEEDER_MORE : VSC_FEEDER_EMPTY;
    if (get(VSC_SOURCE) == VSC_GLASS || !(sources() & VSC_PAPER_FEEDER))
        return VSC_FEEDER_EMPTY;
    // This option answers without moving paper. Otherwise the next sheet has to be started to find
    // out, and on success it stays in for start_sheet.
    if (const auto loaded = options_.find({"page-loaded"}))
        return options_.value(*loaded) != 0 ? VSC_FEEDER_MORE : VSC_FEEDER_EMPTY;
    try {
        begin(true);
        return VSC_FEEDER_MORE;
    } catch (const Failure &failure) {
        if (failure.code != VSC_NO_PAPER)
            throw;
        return VSC_FEEDER_EMPTY;
    }
}
