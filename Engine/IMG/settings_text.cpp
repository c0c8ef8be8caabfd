// The image settings as text, a line each: "Brightness = 50".
//
// One table says for every setting how it is called, what its values are called, and which functions store and read it.

#include <array>
#include <cstring>
#include <iterator>
#include <mutex>
#include <string>

#include "Ground/settext.h"
#include "IMG/answers.h"
#include "zovcore.h"

namespace {

constexpr SettingName Sources[] = {{IMG_SOURCE_SCANNER, "Scanner"}, {IMG_SOURCE_FILE, "File"},
                                   {IMG_SOURCE_MEMORY, "Memory"}};
constexpr SettingName Conversions[] = {{IMG_CONV_AUTO, "Auto"}, {IMG_CONV_NO, "No"}, {IMG_CONV_GLOBAL, "Global"},
                                       {IMG_CONV_SET, "Set"}, {IMG_CONV_GRAY, "Gray"}};
constexpr SettingName AutoYesNo[] = {{IMG_INVERT_AUTO, "Auto"}, {IMG_INVERT_YES, "Yes"}, {IMG_INVERT_NO, "No"}};
constexpr SettingName Deskews[] = {{IMG_DESKEW_AUTO, "Auto"}, {IMG_DESKEW_SET, "Set"}, {IMG_DESKEW_NO, "No"}};
constexpr SettingName Rotations[] = {{IMG_ROTATE_AUTO, "Auto"}, {IMG_ROTATE_NO, "No"}, {IMG_ROTATE_LEFT, "Left"},
                                     {IMG_ROTATE_RIGHT, "Right"}, {IMG_ROTATE_DOWN, "Down"}};
constexpr SettingName LineOrders[] = {{IMG_LINEORDER_TOPDOWN, "TopDown"}, {IMG_LINEORDER_BOTTOMUP, "BottomUp"}};
constexpr SettingName Stretches[] = {{IMG_STRETCH_DELETE, "Delete"}, {IMG_STRETCH_OR, "Or"}, {IMG_STRETCH_AND, "And"},
                                     {IMG_STRETCH_GRAY, "Gray"}};
constexpr SettingName ColorOrders[] = {{IMG_RGBORDER_RGB, "RGB"}, {IMG_RGBORDER_BGR, "BGR"}};
constexpr SettingName YesNo[] = {{1, "Yes"}, {0, "No"}};
constexpr SettingName Paddings[] = {{-1, "Default"}};

struct Setting {
    const char *key;
    const SettingName *names; // null: a plain number
    int32_t nameCount;
    ZOVERR (*set)(int32_t);
    ZOVERR (*get)(int32_t *);
    int32_t least = INT32_MIN, most = INT32_MAX;
};

template <int32_t Count>
constexpr Setting named(const char *key, const SettingName (&names)[Count], ZOVERR (*set)(int32_t),
                        ZOVERR (*get)(int32_t *))
{
    return {key, names, Count, set, get};
}

constexpr Setting Settings[] = {
    named("Image Source", Sources, ImgSetImagesource, ImgGetImagesource),
    named("Conversion", Conversions, ImgSetThresholding, ImgGetThresholding),
    named("Binarization", Conversions, ImgSetBinMethode, ImgGetBinMethode),
    {"Brightness", nullptr, 0, ImgSetBrightness, ImgGetBrightness, 0, 100},
    {"Threshold", nullptr, 0, ImgSetThreshold, ImgGetThreshold, 0, 256},
    named("Resolution Enhancement", AutoYesNo, ImgSetResolEnhancement, ImgGetResolEnhancement),
    named("Invert", AutoYesNo, ImgSetInvert, ImgGetInvert),
    named("Deskew", Deskews, ImgSetDeskew, ImgGetDeskew),
    {"Slope", nullptr, 0, ImgSetSlope, ImgGetSlope},
    {"Reconst Angle", nullptr, 0, ImgSetReconstAngle, ImgGetReconstAngle},
    named("Rotate", Rotations, ImgSetRotation, ImgGetRotation),
    {"Padding", nullptr, 0, ImgSetLinePadding, ImgGetLinePadding, 1, 4},
    named("LineOrder", LineOrders, ImgSetLineOrder, ImgGetLineOrder),
    named("StretchMode", Stretches, ImgSetStretchMode, ImgGetStretchMode),
    named("RGB Order", ColorOrders, ImgSetRGBOrder, ImgGetRGBOrder),
    named("Interpolation", YesNo, ImgSetInterpolation, ImgGetInterpolation),
    named("DeskewPadding", Paddings, ImgSetDeskewPaddingValue, ImgGetDeskewPaddingValue),
    named("Despeckle", YesNo, ImgSetDespeckle, ImgGetDespeckle),
    {"Keep Grayscale Images", nullptr, 0, nullptr, nullptr}, // of older settings files; read over
};
constexpr int32_t Count = int32_t(std::size(Settings));

const SettingName *keys()
{
    static const auto names = [] {
        std::array<SettingName, Count> names;
        for (int32_t i = 0; i < Count; ++i)
            names[i] = {i, Settings[i].key};
        return names;
    }();
    return names.data();
}

bool parse_value(const Setting &setting, int32_t &value)
{
    return setting.names ? SettingsTextParseEnum(&value, setting.names, setting.nameCount)
                         : SettingsTextParseInt(&value, 0);
}

bool change(const char *line)
{
    int32_t key = -1, value = 0;
    if (!SettingsTextLoadLine(line) || !SettingsTextParseKey(&key, keys(), Count))
        return false;
    if (key < 0 || !Settings[key].set)
        return true;
    const Setting &setting = Settings[key];
    const bool padding = setting.set == ImgSetLinePadding;
    return parse_value(setting, value) && SettingsTextExpectChar(0) && value >= setting.least &&
           value <= setting.most && !(padding && value == 3) && setting.set(value) == ZOV_OK;
}

// What ImgGetAllSettings hands out; one text for the process.
constexpr size_t TextSize = 800;
std::mutex text_mutex;
char *settings_text = nullptr;

} // namespace

ZOVERR ImgGetAllSettings(char **text)
{
    return flat([&]() -> ZOVERR {
        std::lock_guard lock(text_mutex);
        if (!settings_text)
            settings_text = static_cast<char *>(ZovMemAlloc(ZOV_MEM_ZERO, TextSize));
        if (!settings_text)
            return RetImgErrorCode(ZOV_NO_MEMORY);
        SettingsTextBegin(settings_text, TextSize);
        for (int32_t i = 0; i < Count; ++i) {
            const Setting &setting = Settings[i];
            int32_t value = 0;
            if (!setting.get || setting.get(&value) != ZOV_OK)
                continue;
            SettingsTextAppendKey(i, keys(), Count);
            SettingsTextAppendEnum(value, setting.names, setting.nameCount); // a number where it has no name
            SettingsTextAppend("\r\n");
        }
        *text = settings_text;
        return ZOV_OK;
    });
}

ZOVERR ImgFreeSettingsBuffer(void)
{
    std::lock_guard lock(text_mutex);
    if (settings_text)
        ZovMemFree(settings_text);
    settings_text = nullptr;
    return ZOV_OK;
}

ZOVERR ImgChangeSetting(char *line)
{
    return flat([&]() -> ZOVERR { return change(line) ? ZOV_OK : RetImgErrorCode(ZOV_PARAMETER); });
}

ZOVERR ImgChangeAllSettings(char *text)
{
    return flat([&]() -> ZOVERR {
        ImgSetDefault();
        while (text && *text && *text != '\n') {
            const char *end = std::strchr(text, '\n');
            std::string line(text, end ? size_t(end - text) : std::strlen(text));
            if (ZOVERR code = ImgChangeSetting(line.data()))
                return code;
            text += line.size() + (end ? 1 : 0);
        }
        return ZOV_OK;
    });
}
