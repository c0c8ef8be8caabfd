#include "rtf_shapes.h"

#include "rects.h"

namespace {

std::string property(const char *name, const std::string &value)
{
    return std::string("{\\sp{\\sn ") + name + "}{\\sv " + value + "}}";
}

std::string begin_shape(const RECT &place, bool behind)
{
    return "{\\shp{\\*\\shpinst\\shpleft" + std::to_string(place.left) + "\\shptop" + std::to_string(place.top) +
           "\\shpright" + std::to_string(place.right) + "\\shpbottom" + std::to_string(place.bottom) +
           "\\shpfhdr0\\shpbxpage\\shpbypage\\shpwr3\\shpwrk0\\shpfblwtxt" + (behind ? "1" : "0") + "\\shpz0" +
           property("posrelh", "1") + property("posrelv", "1");
}

} // namespace

std::string rtf_picture(const Picture &picture, SIZE size)
{
    constexpr int BYTES_PER_LINE = 64;
    constexpr const char *HEX = "0123456789abcdef";
    std::string rtf = picture.jpeg ? "{\\pict\\jpegblip" : "{\\pict\\pngblip";
    rtf += "\\picw" + std::to_string(picture.width) + "\\pich" + std::to_string(picture.height) + "\\picwgoal" +
           std::to_string(size.cx) + "\\pichgoal" + std::to_string(size.cy);
    rtf.reserve(rtf.size() + picture.file.size() * 2 + picture.file.size() / BYTES_PER_LINE + 16);
    for (size_t i = 0; i < picture.file.size(); ++i) {
        if (i % BYTES_PER_LINE == 0)
            rtf += '\n';
        const auto byte = uint8_t(picture.file[i]);
        (rtf += HEX[byte >> 4]) += HEX[byte & 15];
    }
    return rtf + '}';
}

std::string rtf_picture_behind(const Picture &picture, const RECT &place)
{
    return begin_shape(place, true) + property("shapeType", "75") +
           property("pib", rtf_picture(picture, {Width(place), Height(place)})) + property("fBehindDocument", "1") +
           "}}";
}

std::string rtf_panel(int color, const RECT &place)
{
    const int turned = (color & 255) << 16 | (color & 0xFF00) | color >> 16;
    return begin_shape(place, true) + property("shapeType", "1") + property("fillColor", std::to_string(turned)) +
           property("fLine", "0") + property("fBehindDocument", "1") + "}}";
}

std::string rtf_text_box(const std::string &paragraphs, const RECT &place, const std::string &otherwise)
{
    std::string rtf = begin_shape(place, false) + property("shapeType", "202");
    for (const char *none : {"fFilled", "fLine", "dxTextLeft", "dyTextTop", "dxTextRight", "dyTextBottom"})
        rtf += property(none, "0");
    rtf += property("lineColor", "16777215"); // white, for programs that draw one all the same
    return rtf + property("fFitShapeToText", "1") + "{\\shptxt " + paragraphs + "}}{\\shprslt " + otherwise + "}}";
}
