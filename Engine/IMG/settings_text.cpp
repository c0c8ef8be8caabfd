// The image settings as text, a line each: "Brightness = 50".
//
// One table says for every setting how it is called, what its values are called, and which functions store and read it.

#include <array>
#include <cstring>
#include <iterator>
#include <string>

#include "Ground/settext.h"
#include "IMG/answers.h"
#include "zovcore.h"

namespace {

// Writes the image settings as lines of text and reads them back, both driven by the SETTINGS
// table. ImgGetAllSettings goes through the rows, asks each getter and appends a line to a buffer
// of the thread. ImgChangeSetting finds the row by the key in the line, parses the value and gives
// it to the row's setter; ImgChangeAllSettings goes back to the defaults and then does this line
// by line. The SettingsText functions keep the text and the place in it between calls, so a line
// must be loaded before its key is parsed, and the key before its value.
constexpr SettingName SOURCES[] = {
    {IMG_SOURCE_SCANNER, "Scanner"}, {IMG_SOURCE_FILE, "File"}, {IMG_SOURCE_MEMORY, "Memory"}};
// Serves two rows. For Binarization, ImgSetBinMethode still refuses No, although the name can be
// parsed.
constexpr SettingName CONVERSIONS[] = {{IMG_CONV_AUTO, "Auto"},
                                       {IMG_CONV_NO, "No"},
                                       {IMG_CONV_GLOBAL, "Global"},
                                       {IMG_CONV_SET, "Set"},
                                       {IMG_CONV_GRAY, "Gray"}};
constexpr SettingName AUTO_YES_NO[] = {{IMG_INVERT_AUTO, "Auto"}, {IMG_INVERT_YES, "Yes"}, {IMG_INVERT_NO, "No"}};
constexpr SettingName DESKEWS[] = {{IMG_DESKEW_AUTO, "Auto"}, {IMG_DESKEW_SET, "Set"}, {IMG_DESKEW_NO, "No"}};
constexpr SettingName ROTATIONS[] = {{IMG_ROTATE_AUTO, "Auto"},
                                     {IMG_ROTATE_NO, "No"},
                                     {IMG_ROTATE_LEFT, "Left"},
                                     {IMG_ROTATE_RIGHT, "Right"},
                                     {IMG_ROTATE_DOWN, "Down"}};
constexpr SettingName LINE_ORDERS[] = {{IMG_LINEORDER_TOPDOWN, "TopDown"}, {IMG_LINEORDER_BOTTOMUP, "BottomUp"}};
constexpr SettingName STRETCHES[] = {
    {IMG_STRETCH_DELETE, "Delete"}, {IMG_STRETCH_OR, "Or"}, {IMG_STRETCH_AND, "And"}, {IMG_STRETCH_GRAY, "Gray"}};
constexpr SettingName COLOR_ORDERS[] = {{IMG_RGBORDER_RGB, "RGB"}, {IMG_RGBORDER_BGR, "BGR"}};
constexpr SettingName YES_NO[] = {{1, "Yes"}, {0, "No"}};
// -1 is the number for which GetDeskewFillValue asks the image.
constexpr SettingName PADDINGS[] = {{-1, "Default"}};

struct Setting {
    const char *key;
    const SettingName *names; // null: a plain number
    int32_t nameCount;
    ZOVERR (*set)(int32_t);
    ZOVERR (*get)(int32_t *);
    // Both ends are allowed, and only change() looks at them. Rows that name no range take any
    // 32-bit number.
    int32_t least = INT32_MIN, most = INT32_MAX;
};

// The count is taken from the array, so names can be added to a list without touching its row.
template <int32_t Count>
constexpr Setting named(const char *key, const SettingName (&names)[Count], ZOVERR (*set)(int32_t),
                        ZOVERR (*get)(int32_t *))
{
    return {key, names, Count, set, get};
}

// The place of a row is also the number of its key, and the lines are written in this order.
constexpr Setting SETTINGS[] = {
    named("Image Source", SOURCES, ImgSetImagesource, ImgGetImagesource),
    named("Conversion", CONVERSIONS, ImgSetThresholding, ImgGetThresholding),
    named("Binarization", CONVERSIONS, ImgSetBinMethode, ImgGetBinMethode),
    {"Brightness", nullptr, 0, ImgSetBrightness, ImgGetBrightness, 0, 100},
    {"Threshold", nullptr, 0, ImgSetThreshold, ImgGetThreshold, 0, 256},
    named("Resolution Enhancement", AUTO_YES_NO, ImgSetResolEnhancement, ImgGetResolEnhancement),
    named("Invert", AUTO_YES_NO, ImgSetInvert, ImgGetInvert),
    named("Deskew", DESKEWS, ImgSetDeskew, ImgGetDeskew),
    {"Slope", nullptr, 0, ImgSetSlope, ImgGetSlope},
    {"Reconst Angle", nullptr, 0, ImgSetReconstAngle, ImgGetReconstAngle},
    named("Rotate", ROTATIONS, ImgSetRotation, ImgGetRotation),
    {"Padding", nullptr, 0, ImgSetLinePadding, ImgGetLinePadding, 1, 4},
    named("LineOrder", LINE_ORDERS, ImgSetLineOrder, ImgGetLineOrder),
    named("StretchMode", STRETCHES, ImgSetStretchMode, ImgGetStretchMode),
    named("RGB Order", COLOR_ORDERS, ImgSetRGBOrder, ImgGetRGBOrder),
    named("Interpolation", YES_NO, ImgSetInterpolation, ImgGetInterpolation),
    named("DeskewPadding", PADDINGS, ImgSetDeskewPaddingValue, ImgGetDeskewPaddingValue),
    named("Despeckle", YES_NO, ImgSetDespeckle, ImgGetDespeckle),
    {"Keep Grayscale Images", nullptr, 0, nullptr, nullptr}, // read over
};
constexpr int32_t COUNT = int32_t(std::size(SETTINGS));

// Built once, on the first call, from the table itself. Each key gets its row number, so a parsed
// key can be used directly as an index into SETTINGS.
const SettingName *keys()
{
    static const auto names = [] {
        std::array<SettingName, COUNT> names;
        for (int32_t i = 0; i < COUNT; ++i)
            names[i] = {i, SETTINGS[i].key};
        return names;
    }();
    return names.data();
}

bool parse_value(const Setting &setting, int32_t &value)
{
    return setting.names ? SettingsTextParseEnum(&value, setting.names, setting.nameCount)
                         : SettingsTextParseInt(&value, 0);
}

// The setter comes last, after the whole line has been read and checked, so a line that fails
// changes nothing.
bool change(const char *line)
{
    int32_t key = -1, value = 0;
    if (!SettingsTextLoadLine(line) || !SettingsTextParseKey(&key, keys(), COUNT))
        return false;
    // A key still below 0, or a row without a setter such as "Keep Grayscale Images", counts as
    // done with its value unread. Otherwise such a line would end ImgChangeAllSettings.
    if (key < 0 || !SETTINGS[key].set)
        return true;
    const Setting &setting = SETTINGS[key];
    // Padding can be 1, 2 or 4: the row's range gives 1 to 4 and 3 is left out by hand. This has
    // to happen here, as ImgSetLinePadding stores any number.
    const bool padding = setting.set == ImgSetLinePadding;
    return parse_value(setting, value) && SettingsTextExpectChar(0) && value >= setting.least &&
           value <= setting.most && !(padding && value == 3) && setting.set(value) == ZOV_OK;
}

thread_local char settingsText[800]; // what ImgGetAllSettings hands out: each thread has settings of its own

} // namespace

// The caller gets the thread's own buffer, not a copy, so the next call on the same thread writes
// over the text.
ZOVERR ImgGetAllSettings(char **text)
{
    if (const ZOVERR code = need(text))
        return code;
    return flat([&]() -> ZOVERR {
        SettingsTextBegin(settingsText, sizeof settingsText);
        for (int32_t i = 0; i < COUNT; ++i) {
            const Setting &setting = SETTINGS[i];
            int32_t value = 0;
            // A getter that fails costs only its own line; the rest of the text is still written.
            if (!setting.get || setting.get(&value) != ZOV_OK)
                continue;
            SettingsTextAppendKey(i, keys(), COUNT);
            SettingsTextAppendEnum(value, setting.names, setting.nameCount); // a number where it has no name
            SettingsTextAppend("\r\n");
        }
        *text = settingsText;
        return ZOV_OK;
    });
}

ZOVERR ImgFreeSettingsBuffer(void) { return ZOV_OK; } // the text goes with its thread

ZOVERR ImgChangeSetting(char *line)
{
    if (const ZOVERR code = need(line))
        return code;
    return flat([&]() -> ZOVERR { return change(line) ? ZOV_OK : RetImgErrorCode(ZOV_PARAMETER); });
}

// Settings that the text does not name end up at their defaults, and a null text does nothing but
// reset. At the first line that fails the work stops, and the lines before it stay in force.
ZOVERR ImgChangeAllSettings(char *text)
{
    return flat([&]() -> ZOVERR {
        ImgSetDefault();
        // An empty line ends the text just as the closing zero does.
        while (text && *text && *text != '\n') {
            const char *end = std::strchr(text, '\n');
            // A copy, because ImgChangeSetting wants a string that ends with the line, and the
            // caller's text is not to be cut up. Only the '\n' is taken off; a '\r' before it
            // stays.
            std::string line(text, end ? size_t(end - text) : std::strlen(text));
            if (ZOVERR code = ImgChangeSetting(line.data()))
                return code;
            // The newline is stepped over only if there was one. For "A = 1\nB = 2" the steps are
            // 6 and 5, and the second lands on the closing zero.
            text += line.size() + (end ? 1 : 0);
        }
        return ZOV_OK;
    });
}
