#include "layout_score/zones.h"

#include <cstdio>
#include <fstream>
#include <memory>
#include <sstream>
#include <string>
#include <tesseract/baseapi.h>

#include "attached_picture.h"
#include "decomp.h"

namespace {

Zone box(char type, double left, double top, double right, double bottom)
{
    return {type, {{left, top}, {right, top}, {right, bottom}, {left, bottom}}, {}};
}

} // namespace

Zones our_zones(PIX *pix)
{
    // The library wants whole bytes in order; the image keeps words.
    PIX *copy = pixCopy(nullptr, pix);
    pixEndianByteSwap(copy);
    const auto resolution = [](int known) { return known ? known : 300; };
    Zones zones;
    {
        CImage image;
        attach(image, copy, resolution(pixGetXRes(copy)), resolution(pixGetYRes(copy)));
        if (const ZOVERR code = DecompLocate(image.Handle(), 0, nullptr))
            std::fprintf(stderr, "DecompLocate answers %u\n", unsigned(code));
        for (int i = 0; i < image.ZoneCount(); ++i) {
            const CZone &z = image.Zone(i);
            const char type = z.type == 't' || z.type == 'T' ? 't' : z.type == 'g' || z.type == 'G' ? 'g' : '1';
            zones.push_back(box(type, z.rect.left, z.rect.top, z.rect.right, z.rect.bottom));
            if (const CTable *table = z.Table())
                for (const CELL_INFO &cell : table->Cells())
                    zones.back().cells.push_back({z.rect.left + cell.rect.left, z.rect.top + cell.rect.top,
                                                  z.rect.left + cell.rect.right, z.rect.top + cell.rect.bottom});
        }
    }
    pixDestroy(&copy);
    return zones;
}

Zones peer_zones(PIX *pix)
{
    tesseract::TessBaseAPI api;
    api.InitForAnalysePage();
    api.SetPageSegMode(tesseract::PSM_AUTO);
    api.SetImage(pix);
    Zones zones;
    std::unique_ptr<tesseract::PageIterator> it(api.AnalyseLayout());
    if (it)
        do {
            const auto kind = it->BlockType();
            Zone zone;
            zone.type = tesseract::PTIsTextType(kind) ? (kind == tesseract::PT_TABLE ? 't' : '1') : 'g';
            if (kind == tesseract::PT_TABLE)
                zone.type = 't';
            if (PTA *outline = it->BlockPolygon()) {
                for (int i = 0; i < ptaGetCount(outline); ++i) {
                    float x, y;
                    ptaGetPt(outline, i, &x, &y);
                    zone.outline.push_back({x, y});
                }
                ptaDestroy(&outline);
            } else {
                int left, top, right, bottom;
                if (!it->BoundingBox(tesseract::RIL_BLOCK, &left, &top, &right, &bottom))
                    continue;
                zone = box(zone.type, left, top, right, bottom);
            }
            zones.push_back(zone);
        } while (it->Next(tesseract::RIL_BLOCK));
    return zones;
}

Zones kept_peer_zones(PIX *pix, const std::filesystem::path &file)
{
    Zones zones;
    if (std::ifstream in(file); in) {
        for (std::string text; std::getline(in, text);) {
            std::istringstream fields(text);
            Zone zone;
            fields >> zone.type;
            for (Point p; fields >> p.x >> p.y;)
                zone.outline.push_back(p);
            zones.push_back(zone);
        }
        return zones;
    }
    zones = peer_zones(pix);
    std::ofstream out(file);
    for (const Zone &zone : zones) {
        out << zone.type;
        for (const Point p : zone.outline)
            out << ' ' << p.x << ' ' << p.y;
        out << '\n';
    }
    return zones;
}
