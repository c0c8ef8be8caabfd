#include "rtf_picture.h"

#include "rects.h"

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
    const auto property = [](const char *name, const std::string &value) {
        return std::string("{\\sp{\\sn ") + name + "}{\\sv " + value + "}}";
    };
    return "{\\shp{\\*\\shpinst\\shpleft" + std::to_string(place.left) + "\\shptop" + std::to_string(place.top) +
           "\\shpright" + std::to_string(place.right) + "\\shpbottom" + std::to_string(place.bottom) +
           "\\shpfhdr0\\shpbxpage\\shpbypage\\shpwr3\\shpwrk0\\shpfblwtxt1\\shpz0" + property("shapeType", "75") +
           property("pib", rtf_picture(picture, {Width(place), Height(place)})) + property("posrelh", "1") +
           property("posrelv", "1") + property("fBehindDocument", "1") + "}}";
}
